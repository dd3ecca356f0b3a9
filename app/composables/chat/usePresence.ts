export const PRESENCE_IDLE_MS = 120_000

const ACTIVITIES = ['pointerdown', 'keydown', 'wheel', 'touchstart', 'focus'] as const

let lastActivity = Date.now()
let isListening = false
const waiting = new Set<() => void>()

/** Whether somebody sits in front of the page. */
export function usePresence() {
  listen()

  function present(): boolean {
    return isLookedAt() && Date.now() - lastActivity < PRESENCE_IDLE_MS
  }

  /** Runs the callback now, or as soon as the user is back. Gives the function that cancels it. */
  function whenPresent(callback: () => void): () => void {
    if (present()) {
      callback()
      return () => {}
    }
    waiting.add(callback)
    return () => { waiting.delete(callback) }
  }

  return { present, whenPresent }
}

function listen() {
  if (isListening) return
  isListening = true
  const options = { passive: true, capture: true }
  for (const activity of ACTIVITIES) addEventListener(activity, noteActivity, options)
  // Browsers report moves of a pointer that lies still, when something moves under it.
  window.addEventListener('pointermove', ({ movementX, movementY }: PointerEvent) => { if (movementX || movementY) noteActivity() }, options)
}

function noteActivity() {
  lastActivity = Date.now()
  if (!waiting.size || !isLookedAt()) return
  const callbacks = [...waiting]
  waiting.clear()
  for (const callback of callbacks) callback()
}

function isLookedAt(): boolean {
  return document.visibilityState === 'visible' && document.hasFocus()
}
