import { useCurrentAssistant } from '~/composables/assistants/useCurrentAssistant'
import { buildApiOptions } from '~/composables/service/requestOptions'
import { useUserState } from '~/composables/service/useUserState'
import type { Assistant } from '~/utils/assistants/records'
import { joinRunning } from '~/utils/kit/join-running'
import { requestStatus } from '~/utils/service/request-status'

/** The assistant of the main chat, for screens that need it whatever else is open. */
export function useChatAssistant() {
  const user = useUserState()
  const { data: current } = useCurrentAssistant()
  const { stored, missing } = useStored()
  const assistant = computed(() => current.value?.slug === 'chat' ? current.value : stored.value)

  async function load(): Promise<void> {
    if (!assistant.value && !missing.value && !user.value.view_mode) await request()
  }

  return { assistant, missing, load }
}

function useStored() {
  return {
    stored: useState<Assistant | null>('chatAssistant', () => null),
    /** The service has no such assistant; other failures are worth another try. */
    missing: useState('chatAssistantMissing', () => false),
  }
}

const request = joinRunning(async () => {
  const { stored, missing } = useStored()
  try {
    const { data } = await $fetch<{ data: Assistant }>('/assistants/chat', buildApiOptions())
    stored.value = data
  } catch (failure) {
    missing.value = requestStatus(failure) === 404
  }
})
