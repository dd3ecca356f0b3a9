/*
 * Keeps the default models that the user chose for each assistant in state shared by all callers.
 * `of` reads them, falling back on what the assistant's record brought; `set` writes the new value
 * first, then asks the service and keeps its answer or goes back.
 */
import { buildApiOptions } from '~/composables/service/requestOptions'
import { useUserState } from '~/composables/service/useUserState'
import type { Assistant, AssistantPreferences } from '~/utils/assistants/records'

type Subject = Pick<Assistant, 'id' | 'preferences'>

const NONE: AssistantPreferences = { llm_model_id: null, image_generator_id: null, video_generator_id: null }

/** The user's own default models, assistant by assistant. */
export function useAssistantPreferences() {
  const saved = useState<Record<number, AssistantPreferences>>('assistant-preferences', () => ({}))
  const user = useUserState()
  const toast = useToast()
  const { t } = useNuxtApp().$i18n

  function of(assistant: Subject | null | undefined): AssistantPreferences {
    // Later spreads win: a kept record hides the assistant's own as a whole, and fields missing
    // from it are null. Without an assistant all three are null.
    return { ...NONE, ...(assistant && (saved.value[assistant.id] ?? assistant.preferences)) }
  }

  function keep({ id }: Subject, preferences: AssistantPreferences) {
    saved.value = { ...saved.value, [id]: preferences }
  }

  /** Shows at once; taken back when the service refuses. */
  async function set(assistant: Subject, field: keyof AssistantPreferences, value: number | null): Promise<void> {
    // Taken before the change, as this is what a refusal brings back.
    const before = of(assistant)
    keep(assistant, { ...before, [field]: value })
    try {
      const { data } = await $fetch<{ data: AssistantPreferences }>(`/assistants/${assistant.id}/preferences`, buildApiOptions({ method: 'PUT', body: { [field]: value } }))
      // The service's answer replaces the guess, fields that weren't sent included.
      keep(assistant, data)
    } catch {
      keep(assistant, before)
      toast.add({ title: t('composer.toasts.defaultNotSaved'), color: 'error', icon: 'i-lucide-star-off' })
    }
  }

  return { available: computed(() => !user.value.view_mode && Boolean(user.value.id)), of, set }
}
