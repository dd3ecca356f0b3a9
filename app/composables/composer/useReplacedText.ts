import { motionSettings } from '~/composables/kit/springs'
import { useTimers } from '~/composables/kit/useTimers'

const LETTER_TAKES = 22
const OFFERED_FOR = 5000

/** Puts another text in place of the typed one, which can be had back until the user types on. */
export function useReplacedText(text: Ref<string>, onLetter: () => void) {
  const typing = useTimers()
  const offer = useTimers()
  const canRestore = ref(false)
  let before = ''
  let finishTyping = () => {}

  function replace(next: string) {
    finishTyping()
    forget()
    before = text.value
    text.value = next
    if (!before.trim()) return
    canRestore.value = true
    offer.after(OFFERED_FOR, () => { canRestore.value = false })
  }

  /** Letter by letter, as if somebody typed it. `finishTyping` writes the rest at once. */
  function type(whole: string): Promise<void> {
    replace('')
    const letters = [...whole]
    let count = 0
    return new Promise((resolve) => {
      finishTyping = () => {
        typing.stopAll()
        finishTyping = () => {}
        text.value = whole
        resolve()
      }
      if (motionSettings.reduced) return finishTyping()
      typing.every(LETTER_TAKES / motionSettings.timeScale, () => {
        text.value = letters.slice(0, ++count).join('')
        onLetter()
        if (count >= letters.length) finishTyping()
      })
    })
  }

  /** False: there is nothing to put back. */
  function restore(): boolean {
    finishTyping()
    if (!before) return false
    text.value = before
    forget()
    return true
  }

  function forget() {
    offer.stopAll()
    canRestore.value = false
    before = ''
  }

  return { canRestore, replace, type, finishTyping: () => finishTyping(), restore, forget }
}
