/*
 * Starts a chat from its first message: it loads the default assistant, creates a chat for it,
 * leaves the message in the input cache and opens the chat's page. Nothing here sends the message;
 * it waits in the cache together with the chosen options. Loading also fills the options and the
 * current assistant, so a screen may call it ahead of the start, which otherwise does it itself.
 */
import { useAssistantPreferences } from '~/composables/assistants/useAssistantPreferences'
import { useCurrentAssistant } from '~/composables/assistants/useCurrentAssistant'
import { useInputCache } from '~/composables/composer/useInputCache'
import { useChatRequests } from '~/composables/service/chatServiceRequests'
import { buildApiOptions } from '~/composables/service/requestOptions'
import type { Assistant } from '~/utils/assistants/records'
import type { MessagePart } from '~/utils/chat/records'
import { messageText } from '~/utils/chat/reply'
import { defaultComposerInput } from '~/utils/composer/input'
import { makeUserMessage } from '~/utils/feed/question'
import { joinRunning } from '~/utils/kit/join-running'

/** A chat that doesn't exist yet: the first message makes it and is sent there. */
export function useStartingChat() {
  const { data: assistant } = useCurrentAssistant()
  const preferences = useAssistantPreferences()
  const inputCache = useInputCache()
  const { create } = useChatRequests()
  const toast = useToast()
  const { t } = useI18n()
  const options = ref(defaultComposerInput(null).options)
  const isStarting = ref(false)
  let loaded: Assistant | undefined

  const load = joinRunning(async () => {
    // After a failed request this is still unset, so a later run asks again.
    if (loaded) return loaded
    const { data } = await $fetch<{ data: Assistant }>('/assistants/default', buildApiOptions())
    options.value = defaultComposerInput(data, null, null, preferences.of(data)).options
    assistant.value = loaded = data
    return data
  })

  /** `opens` hears the new chat's path just before it shows. False: it couldn't be made. */
  async function start(content: MessagePart[], opens?: (path: string) => void): Promise<boolean> {
    isStarting.value = true
    try {
      const { id } = await load()
      const message = makeUserMessage(content)
      // The name is cut to 60 characters: a text of 75 loses its last 15.
      const chatId = await create({ name: messageText(message).slice(0, 60), assistant_id: id })
      // Filled before the navigation, so that the message is there when the chat's page opens.
      inputCache.value = { chatId, message, options: options.value }
      opens?.(`/chat/${chatId}`)
      await navigateTo(`/chat/${chatId}`)
      return true
    } catch {
      // Whatever throws above ends here, as a toast and false rather than a rejection.
      toast.add({ title: t('common.errors.sendFailed'), color: 'error' })
      return false
    } finally {
      isStarting.value = false
    }
  }

  return { assistant, options, isStarting, load, start }
}
