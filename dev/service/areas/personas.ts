/*
 * Keeps the personas a user can talk to, with their bond, memories and avatar. A dialog with a
 * persona is an ordinary chat that carries the persona's id, so the dialog list and `chat_id` are
 * worked out from the chats each time. Opening a dialog takes the existing chat or starts one with
 * a greeting. Answers pass through `asSent`, except for the bond, memories and dialogs, which have
 * their own shapes.
 */
import { type Area, type Call, found, kept } from '../area.ts'
import type { Service } from '../service.ts'
import { newTurn, text, textOf } from '../turns.ts'
import { type Chat, chats, makeChat, nextTurnId } from './chats.ts'
import { fileRecord, storeFile } from './files.ts'

interface PersonaFields {
  name: string
  tagline: string | null
  personality: string
  speech_style: string | null
  scenario: string | null
  examples: { user: string; persona: string }[]
  greetings: string[]
  tags: string[]
  /**
   * The public list shows only `general` personas, and of those only the ones that aren't the
   * user's own.
   */
  rating: 'general' | 'mature'
  initiative: 'off' | 'rare' | 'normal' | 'often'
}

/**
 * The id is a string of digits: creating a persona reads it as a number to find the next one.
 */
interface Persona extends PersonaFields { id: string; slug: string; avatar_url: string | null; own: boolean; bond: { initiative: string; quiet_from: number; quiet_to: number }; memories: { id: number; text: string; happens_on: string | null }[] }

/**
 * Two personas for everyone and one of the user's own. `makePersona` fills in the fields not given
 * here.
 */
export const personas = kept((): Persona[] => [
  makePersona({
    id: '41', name: 'Марина Волкова', tagline: 'Капитан парусника, знает все порты Балтики', tags: ['море', 'истории'],
    personality: 'Спокойная, ироничная, любит точные слова и крепкий чай. Тридцать лет в море.', greetings: ['С прибытием на борт! Штиль обещают до вечера — самое время поговорить.'],
    memories: [{ id: 1, text: 'Любит прогулки у воды', happens_on: null }],
  }),
  makePersona({
    id: '42', name: 'Дед Архип', tagline: 'Огородник с советом на любой случай', tags: ['сад', 'юмор'],
    personality: 'Добродушный ворчун. Всё сравнивает с помидорами и никогда не торопится.', greetings: ['О, гости! Заходи, рассаду не задень. Что стряслось?'],
  }),
  makePersona({
    id: '43', name: 'Ника', tagline: 'Подруга, которая верит в вас', tags: ['поддержка'], own: true,
    personality: 'Тёплая и внимательная. Слушает до конца, потом задаёт один хороший вопрос.', greetings: ['Привет! Как прошёл день? Рассказывай с самого интересного.'],
  }),
])

export default {
  user: {
    'GET /personas': ({ service }) => ({ data: personas(service).map((persona) => asSent(service, persona)) }),
    'POST /personas': ({ service, body }) => {
      // `id` and `own` come after the body, so a request can't choose them. With the starting
      // personas the first new id is `44`.
      const persona = makePersona({ ...body<PersonaFields>(), id: String(Math.max(...personas(service).map(({ id }) => Number(id))) + 1), own: true })
      personas(service).push(persona)
      return { data: asSent(service, persona) }
    },
    'GET /personas/dialogs': ({ service }) => ({
      data: chats(service).filter((chat) => chat.persona).sort((a, b) => b.last_activity_at.localeCompare(a.last_activity_at)).map((chat) => {
        const { id, name, avatar_url: avatar } = personas(service).find((persona) => persona.id === chat.persona)!
        const last = chat.turns.at(-1)
        // Empty when the last turn has no text from the persona yet. The preview then shows the
        // user's input and names the user as its author.
        const said = last && textOf(last.output)
        return {
          chat_id: chat.id, persona: { id, name, avatar_url: avatar }, unread: chat.activity === 'unread', activity_at: chat.last_activity_at,
          last: last ? { from: said ? 'persona' : 'user', text: said || textOf(last.input) } : null,
        }
      }),
    }),
    'GET /personas/:id': (call) => ({ data: asSent(call.service, personaOf(call)) }),
    'PUT /personas/:id': (call) => ({ data: asSent(call.service, Object.assign(personaOf(call), call.body<PersonaFields>())) }),
    'DELETE /personas/:id': (call) => { personas(call.service).splice(personas(call.service).indexOf(personaOf(call)), 1) },
    'POST /personas/:id/chat': (call) => {
      const persona = personaOf(call)
      // A second request returns the same chat, so a persona doesn't get a new dialog each time.
      return { data: { chat_id: (chatWith(call.service, persona) ?? startChat(call.service, persona)).id } }
    },
    'GET /personas/:id/bond': (call) => ({ data: personaOf(call).bond }),
    'PATCH /personas/:id/bond': (call) => ({ data: Object.assign(personaOf(call).bond, call.body()) }),
    'GET /personas/:id/memories': (call) => ({ data: personaOf(call).memories }),
    'DELETE /personas/:id/memories/:memory': (call) => {
      const persona = personaOf(call)
      // An unknown memory id changes nothing and isn't an error.
      persona.memories = persona.memories.filter(({ id }) => id !== Number(call.params.memory))
    },
    'POST /personas/:id/avatar': async (call) => {
      const image = found(await call.file('avatar'), 'Картинка не пришла')
      // The image is stored without `isUpload`, so it stays out of the user's file library. The
      // persona keeps only its address.
      const { url } = fileRecord(storeFile(call.service, image.name, image.type, new Uint8Array(await image.arrayBuffer())))
      return { data: asSent(call.service, Object.assign(personaOf(call), { avatar_url: url })) }
    },
    'DELETE /personas/:id/avatar': (call) => ({ data: asSent(call.service, Object.assign(personaOf(call), { avatar_url: null })) }),
  },
  public: {
    'GET /personas': ({ service }) => ({ data: personas(service).filter(({ own, rating }) => !own && rating === 'general').map((persona) => asSent(service, persona)) }),
  },
} satisfies Area

function startChat(service: Service, persona: Persona): Chat {
  const now = service.now().toISOString()
  // The greeting is a finished turn with no input, so the chat opens with the persona's words.
  // Only the first greeting is used, and a persona without one says a default.
  const greeting = Object.assign(newTurn(nextTurnId(service), [], now), { status: 'completed', output: [text(persona.greetings[0] ?? 'Привет!')], completed_at: now })
  // The link between the two is the `persona` id on the chat: `chatWith` and the dialog list
  // search by it.
  const chat = makeChat(service, { name: persona.name, persona: persona.id, turns: [greeting] })
  chats(service).push(chat)
  return chat
}

/**
 * Gives the first match, or undefined before the dialog is started.
 */
function chatWith(service: Service, { id }: Persona): Chat | undefined {
  return chats(service).find((chat) => chat.persona === id)
}

function asSent(service: Service, persona: Persona) {
  // The bond and the memories have routes of their own and are left out of the record.
  const { bond: _bond, memories: _memories, ...record } = persona
  return { ...record, deleted: false, chat_id: chatWith(service, persona)?.id ?? null }
}

/**
 * `given` is spread last, so its fields win over the defaults. `bond` is replaced whole, not
 * merged.
 */
function makePersona(given: Partial<Persona> & { id: string; name: string }): Persona {
  return {
    slug: `persona-${given.id}`, tagline: null, avatar_url: null, personality: '', speech_style: null, scenario: null, examples: [], greetings: [], tags: [],
    rating: 'general', initiative: 'rare', own: false, bond: { initiative: 'rare', quiet_from: 22, quiet_to: 9 }, memories: [], ...given,
  }
}

function personaOf({ service, params }: Call): Persona {
  // Ids are compared as text, unlike the numeric ones of files and groups.
  return found(personas(service).find(({ id }) => id === params.id), 'Такого персонажа нет')
}
