import type { Component } from 'vue'

/**
 * The component that shows what opens: the first opening fetches it, and it stands in the page until it says that it has gone.
 * So whatever opens last lies on top.
 */
export function useOpenedPiece<Piece extends Component>(isOpen: Ref<boolean>, load: () => Promise<{ default: Piece }>) {
  const piece = shallowRef<Piece>()

  watch(isOpen, async () => {
    if (!isOpen.value) return
    try {
      const { default: loaded } = await load()
      if (isOpen.value) piece.value = loaded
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
