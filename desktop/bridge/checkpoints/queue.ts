const last = new Map<string, Promise<unknown>>()

/** Runs the tasks of one folder one after another, whether they succeed or not. */
export function inTurn<T>(folderId: string, task: () => Promise<T>): Promise<T> {
  const running = (last.get(folderId) ?? Promise.resolve()).then(task, task)
  last.set(folderId, running)
  const forget = () => {
    if (last.get(folderId) === running) last.delete(folderId)
  }
  running.then(forget, forget)
  return running
}
