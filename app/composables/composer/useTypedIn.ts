import { useTimers } from '~/composables/kit/useTimers'
import { motionSettings } from '~/composables/kit/springs'

const LETTER_TAKES = 22

/** Writes a text letter by letter, as if somebody typed it. Who can't wait gets the rest at once: `finish`. */
export function useTypedIn(text: Ref<string>, onLetter: () => void) {
  const { every, stopAll } = useTimers()
  let finish = () => {}

  function type(whole: string): Promise<void> {
    finish()
    const letters = [...whole]
    let count = 0
    return new Promise((resolve) => {
      finish = () => {
        stopAll()
        finish = () => {}
        text.value = whole
        resolve()
      }
      if (motionSettings.reduced) return finish()
      text.value = ''
      every(LETTER_TAKES / motionSettings.timeScale, () => {
        text.value = letters.slice(0, ++count).join('')
        onLetter()
        if (count >= letters.length) finish()
      })
    })
  }

  return { type, finish: () => finish() }
}
