/*
 * Turns scripted conversations into the chats an account starts with, as lists of completed turns
 * whose times are counted back from the service's clock. Each answer is a string or a list of
 * pieces, and `itemOf` gives each piece the item shape that a reply has. Pictures and documents
 * are also stored in the service on the way, so seeding writes files as well as returning chats.
 */
import { fileRecord, storeFile } from '../areas/files.ts'
import type { Service } from '../service.ts'
import { paintLandscape } from '../pictures.ts'
import { contextOf, type Item, newTurn, text, type Turn } from '../turns.ts'
import { type Conversation, conversations, olderTopics, type Piece } from './conversations.ts'

const HOUR = 3_600_000

export interface SeededChat { conversation: Conversation; at: string; turns: Turn[] }

/** The account's talks, oldest first, with their turns as the service stores them. */
export function seedConversations(service: Service): SeededChat[] {
  // Ages are in hours and grow down the list: the first topic is 190 hours old, the second 211.
  const older = olderTopics.map((name, index): Conversation => ({
    name, age: 190 + index * 21, turns: [[`${name}: с чего начать?`, 'Начните с самого простого шага и не откладывайте его на потом. Если расскажете подробности, помогу составить план.']],
  }))
  let turnId = 1000
  // The spread makes a new array, so `reverse()` leaves the imported list alone. Turn ids run on
  // across conversations in this order, beginning with 1001.
  return [...conversations, ...older].reverse().map((conversation) => {
    const start = service.now().getTime() - conversation.age * HOUR
    const turns = conversation.turns.map(([question, answer], index) => {
      // Turns lie four minutes apart and end before the chat's own time: three turns are asked 12,
      // 8 and 4 minutes before `start`.
      const asked = new Date(start - (conversation.turns.length - index) * 240_000)
      const turn = newTurn(++turnId, [text(question)], asked.toISOString())
      const pieces = typeof answer === 'string' ? [answer] : answer
      // The pieces are mapped before the next turn raises `turnId`, so ids carry their own turn's
      // number, as in `seed_1001_0`.
      return Object.assign(turn, { status: 'completed', output: pieces.map((piece, order) => itemOf(service, piece, `seed_${turnId}_${order}`, asked)), completed_at: new Date(asked.getTime() + 20_000).toISOString() })
    })
    // Only the last turn carries the context, counted over the whole talk. A conversation without
    // turns would throw here.
    turns.at(-1)!.context = contextOf(turns)
    return { conversation, at: new Date(start).toISOString(), turns }
  })
}

function itemOf(service: Service, piece: Piece, id: string, at: Date): Item {
  if (typeof piece === 'string') return text(piece)
  const times = { started_at: at.toISOString(), ended_at: new Date(at.getTime() + 4000).toISOString() }
  if ('thinking' in piece) return { type: 'thinking', thinking: { summary: piece.thinking, ...times } }
  const call = (name: string, input: object, output: object) => ({ type: 'tool_call', id, tool_call: { id, name, input, output, ...times } })
  // An empty `error` counts as none, and a tool without output gets an empty text.
  if ('tool' in piece) return call(piece.tool, piece.input, piece.error ? { type: 'error', error: { message: piece.error } } : { type: 'content', content: [text(piece.output ?? '')] })
  if ('picture' in piece) {
    const file = storeFile(service, 'открытка.png', 'image/png', paintLandscape(piece.picture, 720, 480))
    return call('generate_image', { prompt: piece.picture, aspect: 'horizontal' }, { type: 'content', content: [{ type: 'file', file: fileRecord(file) }] })
  }
  const file = { ...fileRecord(storeFile(service, piece.document, 'text/csv', piece.text)), artifact: { path: piece.document, version: 1 } }
  return call('share_file', { path: piece.document }, { type: 'content', content: [{ type: 'file', file }] })
}
