import { cloneFnJSON, until } from '@vueuse/core'
import type { ChatSession } from '~/composables/chat/useChatSession'
import { buildApiOptions } from '~/composables/service/requestOptions'
import { useRefusalToast } from '~/composables/service/useRefusalToast'
import { useChatsStore } from '~/stores/chats'
import type { ChatMessage, ChatTurn, MessagePart } from '~/utils/chat/records'
import { turnOfReply } from '~/utils/chat/stored-reply'
import { describeUserMessage, makeUserMessage } from '~/utils/feed/question'
import type { FeedAnswer, FeedMessage, FeedQuestion } from '~/utils/feed/records'

/** A reply that has been stopped may still have to end. */
const ENDING_TAKES = 3000

export interface FeedActionsOptions {
  session: () => ChatSession | null
  messages: () => FeedMessage[]
  /** The old exchange is about to go; the new message stands on the page. */
  hooks?: { beforeSwap?: () => void; afterSend?: () => void }
}

/** What a user does with the messages of an open chat: ask differently, ask again, make room. */
export function useFeedActions({ session, messages, hooks = {} }: FeedActionsOptions) {
  const chats = useChatsStore()
  const refuse = useRefusalToast()
  /** Grows when the last question should open for editing. */
  const editTick = ref(0)
  let isSwapping = false

  /** Takes an exchange back and asks anew with these parts. */
  async function resend(origin: ChatMessage, parts: MessagePart[], failureTitle: string): Promise<void> {
    const open = session()
    if (!open || isSwapping || !parts.length) return
    isSwapping = true
    try {
      if (open.mode.value === 'stop') await open.stopMessage()
      // While a reply goes on nothing can be sent: the old question stays, rather than both be lost.
      await until(open.mode).toBe('send', { timeout: ENDING_TAKES, throwOnTimeout: true })
      const reply = replyTo(origin, open.messages.value)
      await forget(open, reply, origin.turnId)
      hooks.beforeSwap?.()
      if (reply) chats.removeExchange(open.chat.id, reply)
      void open.sendMessage({ message: makeUserMessage(parts), options: cloneFnJSON(open.sessionState.input.options) })
      await nextTick()
      hooks.afterSend?.()
    } catch (failure) {
      refuse(failureTitle, '[next/feed] resend:', failure)
    } finally {
      isSwapping = false
    }
  }

  async function editUser({ origin }: FeedQuestion, text: string): Promise<void> {
    const attached = cloneFnJSON(origin.content.filter(({ type }) => type !== 'text'))
    await resend(origin, [...(text.trim() ? [{ type: 'text', text } as const] : []), ...attached], 'Не удалось изменить вопрос')
  }

  async function regenerate(answer: FeedAnswer): Promise<void> {
    if (answer.origin.retryable) return session()?.retryMessage()
    const list = messages()
    const question = list[list.findIndex(({ id }) => id === answer.id) - 1]
    if (question?.role === 'user') await resend(question.origin, cloneFnJSON(question.origin.content), 'Не удалось ответить ещё раз')
  }

  /** `apply` takes back what found no room. */
  async function compact(apply: (question: ReturnType<typeof describeUserMessage>) => void): Promise<void> {
    const open = session()
    if (!open?.canCompact.value) return
    hooks.beforeSwap?.()
    await open.compactFullChat((question) => apply(describeUserMessage(question)))
  }

  return { editTick, rephrase: () => { editTick.value++ }, editUser, regenerate, resend, compact }
}

function replyTo(question: ChatMessage, messages: ChatMessage[]): ChatMessage | undefined {
  const next = messages[messages.indexOf(question) + 1]
  return next?.role === 'assistant' ? next : undefined
}

/** Deletes the turn of an exchange. A question that never reached the service has none there, and no other may go for it. */
async function forget({ chat, messages }: ChatSession, reply: ChatMessage | undefined, questionTurn: number | undefined): Promise<void> {
  const turn = reply?.turnId ?? questionTurn ?? (reply && await findTurn(chat.id, messages.value, reply))
  if (turn !== undefined) await $fetch(`/chats/${chat.id}/turns/${turn}`, buildApiOptions({ method: 'DELETE' }))
}

async function findTurn(chatId: string, messages: ChatMessage[], reply: ChatMessage): Promise<number | undefined> {
  const { data } = await $fetch<{ data: ChatTurn[] }>(`/chats/${chatId}/turns`, buildApiOptions())
  return turnOfReply(messages, reply, data)?.id
}
