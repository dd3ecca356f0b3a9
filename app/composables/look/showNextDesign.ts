import { startLookPainting } from '~/composables/look/lookPainting'

/** For the pages for developers, whose routes belong to no design. */
export function showNextDesign(): void {
  useHead({ htmlAttrs: { 'data-design': 'next' } })
  onMounted(() => {
    document.documentElement.dataset.design = 'next'
    startLookPainting()
  })
}
