// What a streamed word costs from the socket to the chat's messages, in a short reply and in a very long one.
import { reactive } from 'vue'
import { newQuestion, newReply } from '~/utils/chat/reply'
import { createSseParser } from '~/utils/chat/stream/event-stream'
import { createReplyEvents } from '~/utils/chat/stream/reply-events'

const WORD = 'десять🙂 '
const WORDS_IN_TEXT = 400

const ROUNDS = 12

const replies = [10_000, 1_000_000].map((bytes) => {
  const words = Math.round(bytes / Buffer.byteLength(WORD))
  return { words, events: eventsOf(words), best: Infinity }
})
// Both lengths take turns and the best run counts, so that a busy machine is unfair to neither.
for (let round = 0; round < ROUNDS; round++) {
  for (const reply of replies) reply.best = Math.min(reply.best, read(reply.events) * 1000 / reply.words)
}
const [short, long] = replies.map(({ best }) => best)
console.log(`10 KB: ${short!.toFixed(2)} µs a word, 1 MB: ${long!.toFixed(2)} µs a word, ratio ${(long! / short!).toFixed(2)}`)

function read(events: string[]): number {
  const messages = reactive([newQuestion([{ type: 'text', text: '?' }], ''), newReply()])
  const nothing = () => {}
  const apply = createReplyEvents(messages[1]!, {
    question: () => messages[0], now: () => '', say: String,
    noteTurn: nothing, setContext: nothing, rename: nothing, paused: nothing, pausedCall: () => undefined, inputArrived: nothing, refused: nothing, completed: nothing, doubt: nothing,
  })
  const push = createSseParser((name, data) => apply(name, JSON.parse(data)))
  const start = performance.now()
  for (const piece of events) push(piece)
  const time = performance.now() - start
  if (messages[1]!.streaming) throw new Error('The reply did not end')
  return time
}

/** Texts with a thought and a tool between them, as long replies have. */
function eventsOf(words: number): string[] {
  const events: string[] = []
  const tell = (name: string, data: object) => events.push(`event: ${name}\ndata: ${JSON.stringify(data)}\n\n`)
  for (let word = 0, index = 0; word < words; word++) {
    if (word % WORDS_IN_TEXT === 0) {
      index += 3
      tell('thinking_delta', { index: index - 2, delta: 'мысль' })
      tell('tool_call_start', { id: `c${index}`, index: index - 1, tool_call_start: { name: 'web_search', input: {} } })
      tell('tool_call_stop', { id: `c${index}`, index: index - 1, tool_call_stop: { output: { type: 'content', content: [] } } })
    }
    tell('content_delta', { index, delta: WORD })
  }
  tell('turn_complete', {})
  return events
}
