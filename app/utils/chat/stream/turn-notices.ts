import type { ChatMessage, TurnContentItem } from '~/utils/chat/records'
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
    const messages = store.messages(chat)
    const reply = store.assistantStream(chat)
    const answers = (one: ChatMessage) => one.role === 'assistant' && asks({ input: input ?? [] }, questionOf(messages, one))
    const isRevived = !reply && !client.isConnected() && Boolean(input?.length) && client.reviveUnsent(chat, input!)
    // Word of a turn can come when its reply is over already, or while another one is still being looked for.
    isKnown = isRevived || (reply ? answers(reply) : !client.isConnected() && !messages.some(answers))
    if (!isKnown) return void client.syncWithHistory(chat)
    if (client.isConnected()) return
    client.dropPending(chat)
    if (input?.length && !reply && !isRevived) {
      store.push(chat, newQuestion(contentPartsFromTurnItems(input, { asInput: true }), now()))
    }
    const current = store.assistantStream(chat)
    if (!current) store.push(chat, newReply(event ? { chatEvent: event } : {}))
    else if (event) current.chatEvent = event
  }

  async function streaming() {
    if (client.isConnected()) return
    if (!isKnown) return client.open(chat, true)
    client.releasePending(chat)
    // A short reply can be over before anybody gets to its stream.
    if (!await client.reconnect(chat)) await client.finalizeFromHistory(chat)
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
