import type { Assistant } from '~/utils/assistants/records'

/** The assistant that the open screen talks to. */
export function useCurrentAssistant() {
  const data = useState<Assistant | null>('currentAssistant', () => null)
  const initialized = useState('currentAssistantInitialized', () => false)

  function clear() {
    data.value = null
    initialized.value = true
  }

  /** For pages without an assistant: whenever the page shows, there is none. */
  function clearOnShow() {
    onMounted(clear)
    onActivated(clear)
  }

  return { data, initialized, clear, clearOnShow }
}
