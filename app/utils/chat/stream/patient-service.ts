import type { Clock } from '~/utils/chat/stream/clock'
import type { ChatService } from '~/utils/chat/stream/dependencies'

// A connection can die without a word: whoever hasn't begun to answer by then never will.
const LONGEST_WAIT = 15_000
/** A long question travels longer. */
const LONGEST_WAIT_FOR_REPLY = 45_000

/** The same service, but every call comes to an end; of a stream only the beginning is awaited. */
export function patientService({ post, stream, turns }: ChatService, clock: Clock): ChatService {
  async function inTime<T>(milliseconds: number, ask: (signal: AbortSignal) => Promise<T>): Promise<T> {
    const hasAnswered = new AbortController()
    const isLate = new AbortController()
    void clock.sleep(milliseconds, hasAnswered.signal).then(() => { if (!hasAnswered.signal.aborted) isLate.abort() })
    try {
      return await ask(isLate.signal)
    } finally {
      hasAnswered.abort()
    }
  }

  return {
    post: (chat, path, body) => {
      const isStream = path === 'messages' || path === 'resume'
      return inTime(isStream ? LONGEST_WAIT_FOR_REPLY : LONGEST_WAIT, async (signal) => {
        const response = await post(chat, path, body, signal)
        if (!isStream || !response.ok) await response.clone().arrayBuffer()
        return response
      })
    },
    stream: (chat, signal) => inTime(LONGEST_WAIT, (late) => stream(chat, AbortSignal.any([late, signal]))),
    turns: (chat) => inTime(LONGEST_WAIT, (signal) => turns(chat, signal)),
  }
}
