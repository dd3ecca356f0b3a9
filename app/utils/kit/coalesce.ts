/**
 * At most one run at a time and one waiting: whoever calls while one runs gets the next, which they share.
 * So each caller's promise settles after a run that began after the call.
 */
export function coalesce(run: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined
  let queued: Promise<void> | undefined

  return function call(): Promise<void> {
    if (running) {
      queued ??= running.catch(() => {}).then(() => {
        queued = undefined
        return call()
      })
      return queued
    }
    running = run().finally(() => { running = undefined })
    return running
  }
}
