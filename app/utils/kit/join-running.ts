/** Calls made while one runs share its outcome. */
export function joinRunning<T>(work: () => Promise<T>): () => Promise<T> {
  let running: Promise<T> | undefined
  return () => running ??= work().finally(() => { running = undefined })
}
