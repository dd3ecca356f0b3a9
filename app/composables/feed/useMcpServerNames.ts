/*
 * Collects the distinct server keys from the tool names in a chat's messages, asks the store to
 * have those servers ready, and returns a lookup by key that gives undefined until a server is
 * there.
 */
import { type ChatMcpServer, useMcpServersStore } from '~/stores/mcpServers'
import type { ChatMessage } from '~/utils/chat/records'
import { parseMcpToolName } from '~/utils/feed/tool-names'

/** Tells names and icons of the external servers whose tools a chat uses, once they are known. */
export function useMcpServerNames(chatId: () => string | undefined, messages: () => ChatMessage[]): (key: string) => ChatMcpServer | undefined {
  const servers = useMcpServersStore()
  const keys = computed(() => [...new Set(messages().flatMap(({ content }) => content.flatMap((part) => {
    const name = part.type === 'tool_call' ? part.tool_call.name : part.type === 'tool_using' ? part.tool_name || part.tool_using : ''
    return parseMcpToolName(name)?.server ?? []
  })))])
  // Joined into a string, so a recomputed list with the same keys asks for nothing.
  watch(() => [chatId(), ...keys.value].join(), () => { if (keys.value.length) void servers.ensure(chatId() ?? '', keys.value) }, { immediate: true })
  return (key) => servers.names.get(key)
}
