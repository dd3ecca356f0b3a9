import { defineStore } from 'pinia'
import { buildApiOptions } from '~/composables/service/requestOptions'

/** An external server whose tools a chat uses; tool names carry its key. */
export interface ChatMcpServer { key: string; name: string; icon?: string }

/** Names and icons of external tool servers, asked once for each chat. */
export const useMcpServersStore = defineStore('mcpServers', () => {
  const names = shallowReactive(new Map<string, ChatMcpServer>())
  const asked = new Set<string>()
  const running = new Set<string>()

  /** Cheap when all are known: feeds call it whenever their steps change. */
  async function ensure(chatId: string, keys: string[]): Promise<void> {
    if (!chatId || keys.every((key) => names.has(key)) || asked.has(chatId) || running.has(chatId)) return
    running.add(chatId)
    try {
      const { data } = await $fetch<{ data: ChatMcpServer[] }>(`/chats/${chatId}/mcp-servers`, buildApiOptions())
      for (const server of data) names.set(server.key, server)
    } catch {
      // The steps keep their plain names.
    } finally {
      asked.add(chatId)
      running.delete(chatId)
    }
  }

  /** The user's connectors changed: chats with unknown servers are asked again. */
  function invalidate() {
    asked.clear()
  }

  return { names, ensure, invalidate }
})
