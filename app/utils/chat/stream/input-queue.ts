import type { ChatTurn, QueuedInput } from '~/utils/chat/records'
import { holdsText } from '~/utils/chat/stored-reply'
import type { StreamDependencies } from '~/utils/chat/stream/dependencies'
import { isTurnRunning } from '~/utils/chat/turns'

/** The service takes a text only between two steps of a reply, so it is asked again after these waits. */
const ATTEMPT_WAITS = [0, 700, 2000, 5000]

/** Texts that the user adds while a reply runs: each stays in the queue until it has become part of the reply. */
export function createInputQueue({ service, shared, clock }: Pick<StreamDependencies, 'service' | 'shared' | 'clock'>) {
  const redelivering = new Set<string>()
  /** Chats whose reply is over: their texts are counted, so none may set out. */
  const settling = new Set<string>()
  /** Texts that are surely in no reply yet. Any other may be, though nothing has told so here. */
  const unused = new Set<string>()
  const queueOf = (chat: string) => shared.queuedInputs.get(chat) ?? []

  function setQueue(chat: string, inputs: QueuedInput[]) {
    shared.queuedInputs.set(chat, inputs.length ? inputs : undefined)
  }

  function forget(chat: string, ids: string[]) {
    const queue = queueOf(chat)
    if (queue.some(({ id }) => ids.includes(id))) setQueue(chat, queue.filter(({ id }) => !ids.includes(id)))
  }

  async function deliver(chat: string, input: QueuedInput): Promise<void> {
    for (const wait of ATTEMPT_WAITS) {
      if (wait) await clock.sleep(wait)
      if (settling.has(chat) || !queueOf(chat).some(({ id }) => id === input.id)) return
      const attempt = offer(chat, input)
      shared.adding.set(chat, Promise.all([shared.adding.get(chat), attempt]).then(() => {}))
      if (await attempt !== 409) return
    }
  }

  async function offer(chat: string, { id, text }: QueuedInput): Promise<number | undefined> {
    try {
      const { status } = await service.post(chat, 'inject', { id, text })
      if (status === 202 || status >= 500) unused.delete(id)
      if (status !== 202 && status !== 409) console.warn('[useVeskStream] inject not accepted:', status)
      return status
    } catch (error) {
      unused.delete(id)
      console.warn('[useVeskStream] inject error:', error)
      return undefined
    }
  }

  /** Asks the service for texts that it hasn't used yet; nothing when it can't be asked. */
  async function askBack(chat: string, inputs: QueuedInput[]): Promise<QueuedInput[] | undefined> {
    if (!inputs.length) return []
    try {
      const response = await service.post(chat, 'inject/withdraw', { ids: inputs.map(({ id }) => id) })
      if (response.status === 409) return inputs
      if (!response.ok) return undefined
      const { withdrawn } = await response.json() as { withdrawn: string[] }
      return inputs.filter(({ id }) => withdrawn.includes(id))
    } catch (error) {
      console.warn('[useVeskStream] withdraw error:', error)
      return undefined
    }
  }

  const unsureOf = (chat: string) => queueOf(chat).filter(({ id }) => !unused.has(id))

  /** Whatever a reply has used stands in the history; nothing when that can't be read. */
  async function forgetUsed(chat: string): Promise<ChatTurn[] | undefined> {
    const turns = await service.turns(chat).catch(() => undefined)
    forget(chat, unsureOf(chat).filter(({ text }) => turns?.some((turn) => holdsText(turn, text))).map(({ id }) => id))
    return turns
  }

  /** Gets back what the service has taken and not used. Says whether all is clear now. */
  async function takeBack(chat: string): Promise<boolean> {
    if (!unsureOf(chat).length) return true
    const back = await askBack(chat, unsureOf(chat))
    const turns = back && await forgetUsed(chat)
    if (!turns) return false
    const isIdle = !turns.some((turn) => isTurnRunning(turn) || turn.permission_requests?.length)
    for (const { id } of isIdle ? unsureOf(chat) : back) unused.add(id)
    return !unsureOf(chat).length
  }

  return {
    forget,

    async inject(chat: string, text: string): Promise<void> {
      const input = { id: crypto.randomUUID(), text }
      unused.add(input.id)
      setQueue(chat, [...queueOf(chat), input])
      await deliver(chat, input)
    },

    /** A reload has left these. */
    restoreQueue(chat: string, inputs: QueuedInput[]) {
      if (!queueOf(chat).length) setQueue(chat, inputs)
    },

    /** Hands the whole queue over to the caller. */
    takeQueuedInputs(chat: string): QueuedInput[] {
      const queue = queueOf(chat)
      setQueue(chat, [])
      return queue
    },

    /**
     * Once the reply is over: which texts have surely not become part of it, nor will of the next one. A text that is on
     * its way just now could still get there. The service is asked until it answers, or nobody wants to know any more.
     */
    async findUnused(chat: string, isWanted: () => boolean): Promise<Set<string>> {
      settling.add(chat)
      await shared.adding.get(chat)
      for (let attempt = 0; isWanted() && !await takeBack(chat); attempt++) {
        await clock.sleep(ATTEMPT_WAITS[attempt + 1] ?? ATTEMPT_WAITS.at(-1)!)
      }
      settling.delete(chat)
      return new Set(queueOf(chat).map(({ id }) => id).filter((id) => unused.has(id)))
    },

    async reinjectQueued(chat: string): Promise<void> {
      if (redelivering.has(chat)) return
      redelivering.add(chat)
      try {
        // What an earlier reply has used must not go into this one as well.
        if (unsureOf(chat).length && !await forgetUsed(chat)) return
        for (const input of queueOf(chat)) await deliver(chat, input)
      } finally {
        redelivering.delete(chat)
      }
    },

    /** Gives back what the service hasn't used yet; nothing when it can't be asked. */
    async withdrawQueued(chat: string): Promise<QueuedInput[] | undefined> {
      const withdrawn = await askBack(chat, queueOf(chat))
      forget(chat, (withdrawn ?? []).map(({ id }) => id))
      return withdrawn
    },
  }
}
