import { useTimers } from '~/composables/kit/useTimers'

const STAYS = 5000

/** Empties a text, and for a while can put it back. */
export function useClearing(text: Ref<string>) {
  const { after, stopAll } = useTimers()
  const cleared = ref('')

  function forget() {
    stopAll()
    cleared.value = ''
  }

  function clear() {
    forget()
    cleared.value = text.value
    text.value = ''
    after(STAYS, forget)
  }

  function restore() {
    text.value = cleared.value
    forget()
  }

  return { cleared, clear, restore, forget }
}
