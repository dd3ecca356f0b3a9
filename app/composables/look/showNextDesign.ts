import { startLookPainting } from '~/composables/look/lookPainting'
import { useLookState } from '~/composables/look/lookState'

/** For the pages for developers, whose routes belong to no design. `?look=forest/night&accent=mint` dresses them. */
export function showNextDesign(): void {
  const { look, accent } = useRoute().query as Record<string, string | undefined>
  const state = useLookState()
  if (accent) state.accent = accent
  if (look) {
    const [theme, appearance] = look.split('/') as [string, string]
    Object.assign(state, { theme, appearance: { [theme]: appearance } })
  }

  useHead({ htmlAttrs: { 'data-design': 'next' } })
  onMounted(() => {
    document.documentElement.dataset.design = 'next'
    startLookPainting()
  })
}
