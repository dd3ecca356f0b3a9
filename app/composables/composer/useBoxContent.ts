import { type BoxContent, type Chip, isBlank, joinContents } from '~/utils/composer/box'
import type { ComposerVoice } from '~/utils/composer/payload'

/** What waits for its box, by the path of its screen. The typed text has a place that outlives the page, too: `drafts.ts`. */
const waiting = shallowReactive(new Map<string, BoxContent>())

/** A message that couldn't be sent goes back to where it was written, on the screen or not. */
export function returnToBox(path: string, content: BoxContent): void {
  const before = waiting.get(path)
  waiting.set(path, before ? joinContents(content, before) : content)
}

/** What stands in a message box besides its text. It stays with its screen: who leaves and comes back finds all of it. */
export function useBoxContent(text: Ref<string>, quote: Ref<string | null>) {
  const chips = shallowRef<Chip[]>([])
  const voice = shallowRef<ComposerVoice>()
  let path = location.pathname

  function read(): BoxContent {
    return { text: text.value, chips: chips.value, quote: quote.value, voice: voice.value }
  }

  function put(content: BoxContent) {
    text.value = content.text
    chips.value = content.chips
    quote.value = content.quote
    voice.value = content.voice
  }

  watch(() => waiting.get(path), (content) => {
    if (!content) return
    waiting.delete(path)
    put(joinContents(content, read()))
  }, { immediate: true })
  onBeforeUnmount(() => {
    const rest = { ...read(), text: '' }
    if (!isBlank(rest) || rest.quote) returnToBox(path, rest)
  })

  /** What is written from now on belongs to a screen that is about to open. */
  function moveTo(next: string) {
    path = next
  }

  /** Its screen may already be on the way out. */
  const isOpen = () => location.pathname === path

  return { chips, voice, read, put, isOpen, moveTo }
}
