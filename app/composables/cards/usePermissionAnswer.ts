import { useEventListener } from '@vueuse/core'
import type { PermissionDecision, PermissionRequest } from '~/utils/chat/records'

/** Whoever was typing when the question came needs this long to notice it. */
const KEYS_REST = 350

/** The click that only brings the window to the front comes right after its focus. */
const FOCUS_TAKES = 150

/** Hands the user's one answer on, and keeps what wasn't meant as one from counting. */
export function usePermissionAnswer(requests: () => PermissionRequest[] | undefined, handle: (decision: PermissionDecision) => Promise<void>) {
  const isBusy = ref(false)
  let keysCountFrom = 0
  let clicksCountFrom = 0

  watch(() => requests()?.map(({ id }) => id).join(), () => { keysCountFrom = performance.now() + KEYS_REST }, { immediate: true, flush: 'sync' })
  useEventListener(window, 'keydown', () => { if (performance.now() < keysCountFrom) keysCountFrom = performance.now() + KEYS_REST }, { capture: true })
  useEventListener(window, 'focus', () => { clicksCountFrom = performance.now() + FOCUS_TAKES })

  /** `click`: of the button, pressed by pointer or key. */
  async function answer(decision: PermissionDecision, click: MouseEvent): Promise<void> {
    const isByKey = click.detail === 0
    if (isBusy.value || performance.now() < (isByKey ? keysCountFrom : clicksCountFrom)) return
    isBusy.value = true
    try {
      await handle(decision)
    } finally {
      isBusy.value = false
    }
  }

  return { isBusy, answer }
}
