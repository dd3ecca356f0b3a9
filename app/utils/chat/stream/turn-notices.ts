import type { TurnContentItem } from '~/utils/chat/records'
import type { StreamDependencies } from '~/utils/chat/stream/dependencies'
import type { StreamClient } from '~/utils/chat/stream/stream-client'

export interface TurnCreated { input?: TurnContentItem[] | null; event?: string | null }

/**
 * What the realtime channel says of a chat's turns. It may say so late, and doesn't tell which turn it means: so it is
 * only a sign that there is something new, and the history tells what.
 */
export function createTurnNotices(chat: string, { shared }: Pick<StreamDependencies, 'shared'>, client: StreamClient) {
  let hasHeardOfTurn = false

  function created({ input }: TurnCreated) {
    hasHeardOfTurn = true
    if (!client.expects(chat, input ?? [])) void client.syncWithHistory(chat)
  }

  function streaming() {
    if (!client.isConnected()) void client.syncWithHistory(chat)
  }

  function ended() {
    // A turn may have begun before this page could listen. And a permission may have been given elsewhere, and the reply gone on.
    if (!hasHeardOfTurn || shared.pendingPermissions.get(chat)) void client.syncWithHistory(chat)
    else void client.reconnect(chat)
    hasHeardOfTurn = false
  }

  return { created, streaming, ended }
}
