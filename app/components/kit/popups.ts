/** What opens on a press. Its panel is fetched by the first opening. */
export const ActionMenu = popup('ActionMenu')
export const DialogWindow = popup('DialogWindow')
export const PopupCard = popup('PopupCard')

type Panels = typeof import('~/components/kit/panels')

/** What the slot `opener` hands to the button that opens and closes. */
export interface Opener { 'aria-haspopup': 'menu' | 'dialog'; 'aria-expanded': boolean; 'onClick': (event: MouseEvent) => void }

function popup<Name extends keyof Panels>(name: Name): Panels[Name] {
  return defineComponent({
    inheritAttrs: false,
    props: { open: Boolean },
    setup(props, { attrs, slots }) {
      const isOpen = useModel(props, 'open')
      // Each opening has a popup of its own until that has faded, so what opened last lies on top.
      const opening = shallowRef<symbol>()
      let piece: Component
      let place = {}

      watch(isOpen, async () => {
        if (!isOpen.value) return
        try {
          // Once it's here nothing may wait: the popup before, still fading, would open again.
          piece ??= (await import('~/components/kit/panels'))[name] as Component
          if (isOpen.value) opening.value = Symbol()
        } catch (error) {
          isOpen.value = false
          throw error
        }
      }, { immediate: true })

      return () => [
        slots.opener?.({
          'aria-haspopup': name === 'ActionMenu' ? 'menu' : 'dialog',
          'aria-expanded': isOpen.value,
          'onClick': ({ currentTarget: at }) => {
            place = { at }
            isOpen.value = !isOpen.value
          },
        } satisfies Opener),
        opening.value && h(piece, {
          ...place,
          ...attrs,
          'key': opening.value,
          'open': isOpen.value,
          'onUpdate:open': (value: boolean) => { isOpen.value = value },
          'onGone': () => { if (!isOpen.value) opening.value = undefined },
        }, slots),
      ]
    },
  }) as unknown as Panels[Name]
}
