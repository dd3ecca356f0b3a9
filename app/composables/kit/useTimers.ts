/** Timers that end with whoever set them. */
export function useTimers() {
  const running = new Set<() => void>()

  /** Runs `act` in so many milliseconds, unless the returned function is called before. */
  function after(delay: number, act: () => void): () => void {
    const timer = setTimeout(() => { stop(); act() }, delay)
    const stop = keep(() => clearTimeout(timer))
    return stop
  }

  /** Runs `act` again and again. */
  function every(interval: number, act: () => void): () => void {
    const timer = setInterval(act, interval)
    return keep(() => clearInterval(timer))
  }

  function keep(end: () => void): () => void {
    const stop = () => { end(); running.delete(stop) }
    running.add(stop)
    return stop
  }

  function stopAll() {
    for (const stop of running) stop()
  }

  onScopeDispose(stopAll)
  return { after, every, stopAll }
}
