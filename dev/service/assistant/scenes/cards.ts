/*
 * Scenes whose steps put a card or a question before the user: a game, a proposed schedule, a
 * skill, chat groups, an app, a sign-in offer, a transcript, a permission. Each matches words of
 * the question, runs one or more tool steps, and in most cases closes with a short text. Where a
 * card needs a stored object, the step creates or finds it and names its id in the result.
 */
import { randomUUID } from 'node:crypto'
import { fileRecord, storeFile } from '../../areas/files.ts'
import { createGame, type GameKind } from '../../areas/games.ts'
import { proposeGroups } from '../../areas/groups.ts'
import { proposeSchedule } from '../../areas/schedules.ts'
import { works } from '../../areas/works.ts'
import type { PermissionRequest } from '../../turns.ts'
import { content, type Scene, wait } from '../scene.ts'

/**
 * The first match wins, so the catch-all `/./` must stay last. 'Let's play chess' gives 'chess',
 * while 'let's play' alone falls through to 'tictactoe'.
 */
const GAMES: [RegExp, GameKind][] = [[/шахмат|chess/i, 'chess'], [/шашк|checkers/i, 'checkers'], [/морской бой|battleship/i, 'battleship'], [/дурак|durak/i, 'durak'], [/./, 'tictactoe']]

/** What the assistant may ask for, by words of the message. */
const QUESTIONS: [RegExp, Omit<PermissionRequest, 'id'>][] = [
  [/покупк|purchase/i, { tool: 'tab_click', mode: 'full', browser: { site: 'shop.example', action: 'оформить заказ', sensitive: 'purchase' } }],
  [/сайт|site/i, { tool: 'tab_open', target: 'https://shop.example', mode: 'read', browser: { site: 'shop.example' } }],
  [/администратор|admin/i, { tool: 'run_command', target: 'apt install ripgrep', mode: 'full', level: 'admin', reason: 'Без этой программы поиск идёт медленно' }],
  [/./, { tool: 'write_file', target: 'заметки.md', mode: 'edit' }],
]

export default [
  {
    when: /сыгра|поигра|let'?s play/i,
    play: async (reply, { service }) => {
      // The `!` holds because `when` has already matched some words, so the question has a
      // character for `/./` to find.
      const kind = GAMES.find(([words]) => words.test(reply.question))![1]
      await reply.use('start_game', { game: kind }, () => content(`GAME ${createGame(service, kind).id} started`))
      await reply.say('Доска готова, ваш ход!', 'The board is ready. Your move!')
    },
  },
  {
    when: /напомин|по расписанию|каждое утро|каждый день|remind|every morning/i,
    play: async (reply, { service, chat }) => {
      // The proposal is made inside the step, and the whole question becomes the wish in its
      // prompt.
      await reply.use('ext_create_schedule', { title: 'Напоминание' }, () => content(`SCHEDULE PROPOSAL ${proposeSchedule(service, chat.id, reply.question).id} waits for the user's decision`))
      await reply.say('Предлагаю такую задачу. Если всё верно, нажмите «Создать».', 'Here is the task. If it looks right, press “Create”.')
    },
  },
  {
    when: /скилл|навык|skill/i,
    play: async (reply) => {
      const skill = {
        name: 'Письма клиентам', description: 'Когда я прошу написать или поправить письмо клиенту',
        content: '# Письма клиентам\n\n- Начинай с сути, приветствие — одна строка.\n- Пиши короткими фразами, без канцелярита.\n- В конце — один понятный следующий шаг.',
      }
      // Nothing is saved here: the skill travels in the step's parameters and stays a proposal.
      await reply.use('ext_propose_skill', skill, () => content('The proposal is shown to the user'))
      await reply.say('Оформил это как скилл: сохраните — и я буду писать так во всех новых чатах.', 'I wrote it down as a skill: save it, and I will follow it in all new chats.')
    },
  },
  {
    when: /(разложи|рассортируй|сгруппируй).*чат|group my chats/i,
    play: async (reply, { service }) => {
      await reply.use('list_chats_for_grouping', {}, () => content('Чаты прочитаны'))
      await reply.use('propose_chat_groups', {}, () => content(`CHAT GROUP PLAN ${proposeGroups(service).id} proposed`))
      await reply.say('Разложил чаты по темам. Посмотрите и примените, если удобно.', 'I sorted your chats by topic. Have a look, and apply it if it suits you.')
    },
  },
  {
    when: /приложени|open the app/i,
    play: async (reply, { service }) => {
      const work = works(service)[0]!
      await reply.use('ext_open_app', { id: work.id }, () => content(`APP CARD ${work.id} shown to the user: «${work.title}».`))
      await reply.say('Открываю — данные на месте.', 'Opening it. Your data is all there.')
    },
  },
  {
    when: /войти|регистрац|sign in|sign up/i,
    play: async (reply) => {
      // The scene ends with the offer and adds no text.
      await reply.use('ext_offer_sign_in', {}, () => content('The offer is shown to the user'))
    },
  },
  {
    when: /расшифру|транскри|transcribe/i,
    play: async (reply, { service }) => {
      const timestamps = true
      await reply.use('transcribe_media', { timestamps }, async ({ id }) => {
        const source = 'созвон.mp3'
        // Joins the fields that stay the same with those of the moment; `status` is spread last to
        // add the stage.
        const tell = (status: object) => reply.progress(id, { stream: 'status', status: { kind: 'transcription', source, size: 8_400_000, duration: 754, ...status } })
        // Half the upload first, 4.2 of 8.4 million, then the later stages. Five waits of 900 ms
        // make about 4.5 seconds, or a tenth of a second in a hurry.
        for (const status of [{ stage: 'uploading', uploaded: 4_200_000 }, { stage: 'extracting' }, { stage: 'transcribing', done: 1, total: 3 }, { stage: 'transcribing', done: 3, total: 3 }, { stage: 'saving' }]) {
          tell(status)
          await wait(reply.isHurried ? 20 : 900)
        }
        const file = storeFile(service, 'расшифровка.md', 'text/markdown', '# Созвон\n\n**0:00** Анна: Начнём с главного — сроки.\n\n**0:12** Пётр: Успеваем к пятнице, осталась проверка.\n')
        // `source`, the duration and `timestamps` repeat what the progress and the parameters
        // said, so the finished card agrees with the step.
        return content({ type: 'file', file: { ...fileRecord(file), transcript: { source, duration: 754, languages: ['ru'], segments: 3, timestamps } } })
      })
      await reply.say('Расшифровка готова. Если коротко: успеваете к пятнице, осталась проверка.', 'The transcript is ready. In short: you will make it by Friday; only the review is left.')
    },
  },
  {
    when: /разрешени|permission/i,
    play: async (reply) => {
      // Shared by the question and the step, and also the key under which the decision comes back.
      const id = `call_${randomUUID().slice(0, 8)}`
      // Earlier entries win and `/./` catches the rest: 'permission for a purchase' asks about the
      // order, plain 'permission' about writing a file.
      const [, request] = QUESTIONS.find(([words]) => words.test(reply.question))!
      const decisions = await reply.ask([{ id, ...request }])
      await reply.use(request.tool, { path: request.target }, () => {
        // A denial fails the step, yet the scene goes on to its closing words, so `reply.use` has
        // to absorb this error rather than pass it on.
        if (decisions[id] === 'deny') throw new Error('Пользователь отказал в разрешении')
        return content('Готово')
      }, id)
      await reply.say(decisions[id] === 'deny' ? 'Хорошо, ничего не трогаю.' : 'Сделал, спасибо за доверие.')
    },
  },
] satisfies Scene[]
