import type { TurnContentItem } from '~/utils/chat/records'
import { failReply, newQuestion, newReply } from '~/utils/chat/reply'
import { asks, questionOf } from '~/utils/chat/stored-reply'
import type { StreamDependencies } from '~/utils/chat/stream/dependencies'
import { SUFFIXES } from '~/utils/chat/stream/reply-events'
import type { StreamClient } from '~/utils/chat/stream/stream-client'
import { contentPartsFromTurnItems } from '~/utils/chat/turns'

export interface TurnCreated { input?: TurnContentItem[] | null; event?: string | null }

/** What the realtime channel says of a chat's turns: those that other windows and devices start show here too. */
export function createTurnNotices(chat: string, { store, clock }: Pick<StreamDependencies, 'store' | 'clock'>, client: StreamClient) {
  /** This turn's start was heard, so its messages stand here already. */
  let isKnown = false
  const now = () => new Date(clock.now()).toISOString()

  function created({ input, event }: TurnCreated) {
    const reply = store.assistantStream(chat)
    const question = reply && questionOf(store.messages(chat), reply)
    const isOurs = reply !== undefined && asks({ input: input ?? [] }, question)
    isKnown = isOurs || (!reply && !client.isConnected())
    // While one reply is still being looked for, the next has begun.
    if (!isKnown) return void client.syncWithHistory(chat)
    if (client.isConnected()) return
    client.dropPending(chat)
    if (input?.length && !reply && !client.reviveUnsent(chat, input)) {
      store.push(chat, newQuestion(contentPartsFromTurnItems(input, { asInput: true }), now()))
    }
    const current = store.assistantStream(chat)
    if (!current) store.push(chat, newReply(event ? { chatEvent: event } : {}))
    else if (event) current.chatEvent = event
  }

  async function streaming() {
    if (client.isConnected()) return
    client.releasePending(chat)
    if (!isKnown) await client.open(chat, true)
    // A short reply can be over before anybody gets to its stream.
    else if (!await client.reconnect(chat)) await client.finalizeFromHistory(chat)
  }

  async function completed() {
    // A reply that waited for a permission has gone on in another window.
    const wasKnown = isKnown && !store.messages(chat).at(-1)?.interrupted
    isKnown = false
    if (client.isConnected()) return client.notifyTurnCompleted(chat)
    if (store.assistantStream(chat) || wasKnown) await client.finalizeFromHistory(chat)
    else await client.syncWithHistory(chat)
  }

  function failed() {
    isKnown = false
    const reply = client.isConnected() ? undefined : store.assistantStream(chat)
    if (reply) failReply(reply, SUFFIXES.failed, now())
  }

  return { created, streaming, completed, failed }
}
