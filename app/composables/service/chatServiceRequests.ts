/*
 * Builds addresses and bearer headers for the chat service, whose base comes from the runtime
 * config. `ask` returns the answer as it is, while `create` unwraps `data`.
 */
import { useApiToken } from '~/composables/service/requestOptions'

/** Plain JSON requests about chats to the chat service. */
export function useChatRequests() {
  const { chatUrl } = useRuntimeConfig().public
  const token = useApiToken()
  // Trailing slashes go, so that joining with `/chats` never doubles them.
  const base = chatUrl.replace(/\/+$/, '')
  const urlOf = (chat: string, path: string) => `${base}/chats/${encodeURIComponent(chat)}/${path}`
  // A function, so that each request reads the token of that moment.
  const options = () => ({ retry: 0 as const, headers: { Authorization: `Bearer ${token.value ?? ''}` } })

  function ask<T>(chat: string, path: string, method: 'GET' | 'POST' = 'GET'): Promise<T> {
    return $fetch<T>(urlOf(chat, path), { ...options(), method })
  }

  /** Gives the new chat's id. */
  async function create(body: { assistant_id: number; name?: string }): Promise<string> {
    const { data } = await $fetch<{ data: { id: string } }>(`${base}/chats`, { ...options(), method: 'POST', body })
    return data.id
  }

  return { ask, urlOf, create }
}
