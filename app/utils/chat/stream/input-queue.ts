import type { QueuedInput } from '~/utils/chat/records'
import type { StreamDependencies } from '~/utils/chat/stream/dependencies'

/** The service takes a text only between two steps of a reply, so it is asked again after these waits. */
const ATTEMPT_WAITS = [0, 700, 2000, 5000]

/** Texts that the user adds while a reply runs: each stays in the queue until it has become part of the reply. */
export function createInputQueue({ service, shared, clock }: Pick<StreamDependencies, 'service' | 'shared' | 'clock'>) {
  const redelivering = new Set<string>()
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
      if (!queueOf(chat).some(({ id }) => id === input.id)) return
      try {
        const { status } = await service.post(chat, 'inject', input)
        if (status === 202) return
        if (status !== 409) return console.warn('[useVeskStream] inject not accepted:', status)
      } catch (error) {
        return console.warn('[useVeskStream] inject error:', error)
      }
    }
  }

  return {
    forget,

    async inject(chat: string, text: string): Promise<void> {
      const input = { id: crypto.randomUUID(), text }
      setQueue(chat, [...queueOf(chat), input])
      await deliver(chat, input)
    },

    /** Hands the whole queue over to the caller. */
    takeQueuedInputs(chat: string): QueuedInput[] {
      const queue = queueOf(chat)
      setQueue(chat, [])
      return queue
    },

    async reinjectQueued(chat: string): Promise<void> {
      if (redelivering.has(chat)) return
      redelivering.add(chat)
      try {
        for (const input of queueOf(chat)) await deliver(chat, input)
      } finally {
        redelivering.delete(chat)
      }
    },

    /** Gives back what the service hasn't used yet; nothing when it can't be asked. */
    async withdrawQueued(chat: string): Promise<QueuedInput[] | undefined> {
      const queue = queueOf(chat)
      if (!queue.length) return []
      const ids = queue.map(({ id }) => id)
      try {
        const response = await service.post(chat, 'inject/withdraw', { ids })
        if (!response.ok && response.status !== 409) return undefined
        const withdrawn = response.status === 409 ? ids : ((await response.json()) as { withdrawn: string[] }).withdrawn
        forget(chat, withdrawn)
        return queue.filter(({ id }) => withdrawn.includes(id))
      } catch (error) {
        console.warn('[useVeskStream] withdraw error:', error)
        return undefined
      }
    },
  }
}
