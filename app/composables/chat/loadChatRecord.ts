import { buildApiOptions } from '~/composables/service/requestOptions'
import type { ChatRecord } from '~/utils/chat/records'

/** A chat's record, kept from its first opening on. */
export function useChatRecord(uuid: string) {
  return useState<ChatRecord | null>(`chat.${uuid}`, () => null)
}

/** Puts a chat's record where its screen looks for it, asking the service once; false when there is none. */
export async function loadChatRecord(uuid: string, path: string): Promise<boolean> {
  const chat = useChatRecord(uuid)
  if (chat.value) return true
  try {
    const { data } = await $fetch<{ data?: ChatRecord }>(path, buildApiOptions())
    chat.value = data ?? null
  } catch { /* Nobody's chat, or a vanished one. */ }
  return chat.value !== null
}
