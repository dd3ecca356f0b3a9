import { cloneFnJSON } from '@vueuse/core'
import type { SessionScene } from '~/composables/chat/session/scene'
import type { ChatMessage } from '~/utils/chat/records'

/** What comes back into the composer: texts that weren't sent, and questions to be asked differently. */
export function useComposerReturn({ sessionState }: SessionScene) {
  const returnedText = ref<string | null>(null)

  function returnToInput(text: string) {
    const { content } = sessionState.input.message
    const typed = content.find((part) => part.type === 'text')
    if (typed) typed.text = [text, typed.text].filter((piece) => piece.trim()).join('\n\n')
    else content.unshift({ type: 'text', text })
    returnedText.value = text
  }

  /** The composer types into the first part. */
  function startEdit({ content }: ChatMessage) {
    const copy = cloneFnJSON(content)
    sessionState.input.message.content = copy[0]?.type === 'text' ? copy : [{ type: 'text', text: '' }, ...copy]
  }

  return { returnedText, returnToInput, startEdit }
}
