/** The tool chain whose steps stand beside the chat. */
export function useStepsPanel<Step = unknown>() {
  const chain = useState<string | null>('steps-panel:chain', () => null)
  const steps = useState<Step[]>('steps-panel:steps', () => [])
  const stopping = useState('steps-panel:stopping', () => false)

  function close() {
    chain.value = null
    steps.value = []
    stopping.value = false
  }

  function toggle(id: string, itsSteps: Step[], isStopping = false) {
    if (chain.value === id) return close()
    chain.value = id
    sync(id, itsSteps, isStopping)
  }

  /** A running chain brings its new steps; one that isn't open is ignored. */
  function sync(id: string, itsSteps: Step[], isStopping = false) {
    if (chain.value !== id) return
    steps.value = itsSteps
    stopping.value = isStopping
  }

  return { chain, steps, stopping, toggle, sync, close }
}
