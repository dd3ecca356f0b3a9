import type { Component } from 'vue'

/**
 * The component that shows what opens. The first opening fetches it; each opening has one of its own, from then on until it says that it has gone.
 * So whatever opened last lies on top.
 */
export function useOpenedPiece<Piece extends Component>(isOpen: Ref<boolean>, load: () => Promise<{ default: Piece }>) {
  const piece = shallowRef<{ component: Piece; key: symbol }>()

  watch(isOpen, async () => {
    if (!isOpen.value) return
    try {
      const { default: component } = await load()
      if (isOpen.value) piece.value = { component, key: Symbol() }
    } catch (error) {
      isOpen.value = false
      throw error
    }
  }, { immediate: true })

  function remove() {
    if (!isOpen.value) piece.value = undefined
  }

  return { piece, remove }
}
