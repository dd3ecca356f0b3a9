// What a streamed piece costs the feed: in a new chat, with 10,000 turns before it, and at the end of a very long answer.
import * as vue from 'vue'
import type { ChatMessage, TextPart } from '~/utils/chat/records'
import { newQuestion, newReply } from '~/utils/chat/reply'

// Vue's functions come without an import in the interface.
Object.assign(globalThis, vue)
const { useFeedItems } = await import('~/composables/feed/useFeedItems')

const PIECES = 200
const ROUNDS = 15
const SENTENCE = 'Начните с самого простого и запишите, какой результат вам нужен. '

const chats = [{ turns: 0, letters: 100 }, { turns: 10_000, letters: 100 }, { turns: 0, letters: 500_000 }].map(openChat)
// All take turns and the best round counts, so that a busy machine is unfair to none.
for (let round = 0; round < ROUNDS; round++) for (const chat of chats) chat.best = Math.min(chat.best, await stream(chat))
const [fresh, long, wordy] = chats.map(({ best }) => best)

console.log(`A piece costs ${fresh!.toFixed(3)} ms in a new chat, ${long!.toFixed(3)} ms with 10,000 turns before it: ratio ${(long! / fresh!).toFixed(2)}`)
console.log(`A look at an answer of 1 MB costs ${wordy!.toFixed(3)} ms, ten times a second at most`)

/** With a screen that draws each row by itself. */
function openChat({ turns, letters }: { turns: number; letters: number }) {
  const messages = vue.reactive([...Array.from({ length: turns }, (_, turn) => exchange(turn, 300)).flat(), ...exchange(turns, letters)])
  vue.effectScope().run(() => {
    const { rows } = useFeedItems(() => messages, { keyOf: ({ id }) => id, cloud: false })
    vue.watchEffect(() => rows.value.length)
    vue.watchEffect(() => rows.value.at(-1)?.item)
  })
  return { reply: messages.at(-1)!, best: Infinity }
}

/** Mean time of a piece. No timer comes between them, so that the feed looks at every single one. */
async function stream({ reply }: { reply: ChatMessage }): Promise<number> {
  reply.streaming = true
  await vue.nextTick()
  const part = reply.content[0] as TextPart
  const start = performance.now()
  for (let piece = 0; piece < PIECES; piece++) {
    part.text += 'ещё слово '
    await vue.nextTick()
  }
  const time = performance.now() - start
  reply.streaming = false
  await vue.nextTick()
  return time / PIECES
}

function exchange(turn: number, letters: number): ChatMessage[] {
  const answer = SENTENCE.repeat(Math.ceil(letters / SENTENCE.length))
  return [
    { ...newQuestion([{ type: 'text', text: `Вопрос ${turn}` }], ''), id: 2 * turn },
    newReply({ id: 2 * turn + 1, streaming: false, content: [{ type: 'text', text: answer }] }),
  ]
}
