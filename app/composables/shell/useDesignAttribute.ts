import { syncAppearance } from '~/composables/look/appearanceSync'
import { startLookPainting, stopLookPainting } from '~/composables/look/lookPainting'
import { stopAppHeight, trackAppHeight } from '~/composables/shell/appHeight'
import { type Design, useShell } from '~/composables/look/useShell'

/** Marks the page with its design and starts what only the next design needs. Called once for each page load. */
export function useDesignAttribute(design: Readonly<Ref<Design>> = useShell().shell): Readonly<Ref<Design>> {
  useHead({ htmlAttrs: { 'data-design': design } })

  // At once: the page of the other design renders right after this.
  watch(design, (next) => {
    document.documentElement.dataset.design = next
    if (next === 'next') {
      startLookPainting()
      trackAppHeight()
    } else {
      stopLookPainting()
      stopAppHeight()
    }
  }, { immediate: true, flush: 'sync' })

  syncAppearance()
  return design
}
