import type { ComposerInput } from '~/utils/composer/input'

/** A message that waits until the chat it was written for stands on the screen. */
export function useInputCache() {
  return useState<ComposerInput | null>('inputCache', () => null)
}
