import { type Area, kept } from '../area.ts'

/** External tool servers. A tool of theirs is called `mcp_{key}_{tool}`. */
export const mcpServers = kept(() => [{ key: '3f9a1c07', name: 'Календарь', icon: 'i-lucide-calendar-days' }])

export default {
  user: { 'GET /chats/:id/mcp-servers': ({ service }) => ({ data: mcpServers(service) }) },
} satisfies Area
