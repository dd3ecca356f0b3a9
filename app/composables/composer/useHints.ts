/*
 * Gives an empty message box its current suggestion, from the caller's hints or translated stock
 * ones. A timer moves on only while the box is empty.
 */
import { useTimers } from '~/composables/kit/useTimers'

const SHOWN_FOR = 3600
const IDEAS = ['askAnything', 'cafeName', 'quantumCats', 'weekendTrip', 'toughEmail']

/** What an empty message box suggests, one after another. */
export function useHints(given: () => string[] | undefined, isEmpty: () => boolean) {
  const { t } = useI18n()
  const { every } = useTimers()
  const hints = computed(() => given() ?? IDEAS.map((idea) => t(`composer.hints.${idea}`)))
  const index = ref(0)
  // Joined, so that a new array with the same hints doesn't start over.
  watch(() => hints.value.join('\n'), () => { index.value = 0 })
  every(SHOWN_FOR, () => { if (isEmpty()) index.value = (index.value + 1) % hints.value.length })
  return computed(() => hints.value[index.value])
}
