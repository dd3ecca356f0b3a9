/*
 * Runs the replies of the assistant from message to final state. A request picks or makes a turn,
 * start registers a Run for the chat and sets a script going, and the caller follows the run as a
 * stream while perform waits for its end. The map of runs holds the current one per chat and
 * decides whether a message, a resume or an injected note is accepted. A run that was replaced
 * still completes its own turn, but no longer touches the map or the chat's activity.
 */
import { randomUUID } from 'node:crypto'
import { answer, type Area, type Call, kept, refuse } from '../area.ts'
import { answerAsAssistant } from '../assistant/index.ts'
import type { Script } from '../assistant/scene.ts'
import type { Service } from '../service.ts'
import { Ended, Run } from '../run.ts'
import { contextOf, type Item, newTurn, text, textOf, type Turn } from '../turns.ts'
import { type Chat, chatOf, chats, makeChat, nextTurnId, summary } from './chats.ts'

interface MessageBody {
  input?: Item[]
  retry?: boolean
  continue?: boolean
  compact?: boolean
  llm_model_id?: number
  image_generator_id?: number
  video_generator_id?: number
}

/**
 * One value serves all chats, as nothing in it belongs to a certain turn. Its outcome lets a
 * stopped turn be both retried and continued.
 */
const STOPPED = new Ended('turn_canceled', { cancel_reason: 'user' }, { status: 'stopped', retryable: true, continuable: true })

/** The replies in the making, by chat. */
const runs = kept(() => new Map<string, Run>())

/** Scripts that tests put in the assistant's place, first for the next message. */
const nextScripts = kept((): Script[] => [])

/** The next message is answered by this script. */
export function answerNextWith(service: Service, script: Script) {
  nextScripts(service).push(script)
}

/** Something happened that the assistant should know: it joins the running reply, or opens a turn of its own. */
export function speakUp(service: Service, chat: Chat, event: string, script: Script) {
  // A running reply that takes the event makes a turn needless, and the script is then not used.
  if (runs(service).get(chat.id)?.inject({ id: randomUUID(), text: event })) return
  const turn = newTurn(nextTurnId(service), [text(event)], service.now().toISOString())
  chat.turns.push(turn)
  start(service, chat, turn, script).tell('chat_event', { text: event })
}

export default {
  chat: {
    'POST /chats': createChat,
    'POST /external-assistants/:assistant/chats': createChat,
    'POST /chats/:id/messages': ({ service, params, body }) => {
      const chat = chatOf(service, params.id)
      const wish = body<MessageBody>()
      const running = runs(service).get(chat.id)
      // A run that waits for permission does not block a new message; one that is writing does.
      if (running && !running.isWaiting) refuse(409, 'Ассистент ещё отвечает', { error: 'turn_running' })
      // Whoever writes on instead of answering a permission question has moved on.
      running?.stop(STOPPED)
      // A message that names no model leaves the last choice standing.
      chat.last_used_llm_model_id = wish.llm_model_id ?? chat.last_used_llm_model_id
      chat.last_used_image_generator_id = wish.image_generator_id ?? chat.last_used_image_generator_id
      chat.last_used_video_generator_id = wish.video_generator_id ?? chat.last_used_video_generator_id

      // From the stop to the registering of the new run nothing is awaited, so the old run winds
      // up only after it has been replaced.
      const turn = turnFor(service, chat, wish)
      const script = wish.continue ? goOn : wish.compact ? compact : undefined
      // Continued and retried turns may bring earlier partial output along, hence the snapshot; a
      // new turn has nothing before its beginning.
      return start(service, chat, turn, script).follow(wish.continue || wish.retry ? 'snapshot' : 'beginning')
    },
    'GET /chats/:id/stream': ({ service, params }) => {
      const run = runs(service).get(chatOf(service, params.id).id)
      // A run that waits for permission counts as not writing, so there is no stream to join.
      return run && !run.isWaiting ? run.follow('snapshot') : refuse(404, 'Сейчас ничего не пишется')
    },
    'POST /chats/:id/resume': ({ service, params, body }) => {
      const run = runs(service).get(chatOf(service, params.id).id)
      const results = body<{ permission_results: { tool_call_id: string; decision: string }[] }>().permission_results
      const isAsked = ({ tool_call_id: call }: { tool_call_id: string }) => run?.turn.permission_requests.some(({ id }) => id === call)
      // One answer to a request that this turn did not make refuses them all, before any is
      // applied.
      if (!run?.isWaiting || !results.every(isAsked)) return refuse(409, 'Нечего продолжать', { error: 'no_paused_turn' })
      // The list becomes a record by call: an answer 'd' to call 'a' turns into { a: 'd' }.
      const stream = run.resume(Object.fromEntries(results.map(({ tool_call_id: id, decision }) => [id, decision])))
      service.push(`chat.${params.id}`, 'turn.streaming')
      return stream
    },
    'POST /chats/:id/stop': async ({ service, params }) => {
      const run = runs(service).get(chatOf(service, params.id).id)
      run?.stop(STOPPED)
      // The answer waits for the run to be over. With no run both steps are skipped and
      // continuable is false.
      await run?.over
      return { continuable: Boolean(run) }
    },
    'POST /chats/:id/inject': ({ service, params, body }) => {
      // The run is looked up by the id in the path alone, so an unknown chat gets the same 409 as
      // an idle one.
      const isTaken = runs(service).get(params.id!)?.inject(body<{ id: string; text: string }>())
      return isTaken ? answer(202) : refuse(409, 'Ассистент сейчас не отвечает')
    },
    'POST /chats/:id/inject/withdraw': ({ service, params, body }) => {
      const run = runs(service).get(params.id!) ?? refuse(409, 'Ассистент сейчас не отвечает')
      return { withdrawn: run.withdraw(body<{ ids: string[] }>().ids) }
    },
  },
} satisfies Area

function createChat({ service, body }: Call) {
  const { name, assistant_id: assistantId, is_hidden: isHidden } = body<{ name?: string; assistant_id?: number; is_hidden?: boolean }>()
  // An empty name gets the default too, hence || for the name and ?? for the rest.
  const chat = makeChat(service, { name: name || 'Новый чат', assistant_id: assistantId ?? 1, is_hidden: isHidden ?? false })
  chats(service).push(chat)
  return { data: summary(chat) }
}

const goOn: Script = (reply) => reply.goOn()

const compact: Script = (reply, { chat }) => {
  // Turns with a kind, such as the compaction itself, are left out of the summary.
  const summary = `О чём шла речь: ${chat.turns.filter(({ kind }) => !kind).map(({ input }) => textOf(input)).join('; ')}`
  // The last turn is this compaction, so the size before is counted without it. The size after is
  // that of an empty context plus one token for every four characters: a summary of 400 adds 100.
  return reply.compact(summary, contextOf(chat.turns.slice(0, -1)).tokens, contextOf([]).tokens + Math.ceil(summary.length / 4))
}

/** The turn that a request speaks of: a new one, or the last one once more. */
function turnFor(service: Service, chat: Chat, wish: MessageBody): Turn {
  const last = chat.turns.at(-1)
  // Clears how the turn ended before, while its id and input stay. The partial output is not
  // listed, because retrying and continuing treat it differently.
  const fresh = { output: [], retryable: false, continuable: false, context_limited: false, balance_limited: false, refusal: null, completed_at: null }
  if (wish.retry) {
    // A chat without turns is refused here as well.
    if (!last?.retryable) return refuse(409, 'Повторять нечего', { error: 'nothing_to_retry' })
    // What the user added on the way still counts.
    return Object.assign(last, fresh, { partial_output: last.partial_output.filter(({ type }) => type === 'user_input') })
  }
  if (wish.continue) {
    if (!last?.continuable) return refuse(409, 'Продолжать нечего', { error: 'nothing_to_continue' })
    // The partial output is left in place for the reply to go on from.
    return Object.assign(last, fresh)
  }
  // A compaction takes no input, even if the request carries some.
  const turn = newTurn(nextTurnId(service), wish.compact ? [] : wish.input ?? [], service.now().toISOString())
  if (wish.compact) turn.kind = 'compaction'
  chat.turns.push(turn)
  return turn
}

function start(service: Service, chat: Chat, turn: Turn, given?: Script): Run {
  // The pace is handed over as a function, so a change to it can reach a run that is already
  // going.
  const run = new Run({ turn, pace: () => service.pace, now: service.now, onWaiting: (isWaiting) => setActivity(service, chat, isWaiting ? 'waiting' : 'running') })
  // A script set by a test comes first and is used up by whichever turn starts next, a
  // continuation or an event included.
  const script = nextScripts(service).shift() ?? given ?? answerAsAssistant
  // Registered before perform is called, which compares itself with this entry when it ends.
  runs(service).set(chat.id, run)
  turn.status = 'streaming'
  chat.last_activity_at = service.now().toISOString()
  setActivity(service, chat, 'running')
  service.push(`chat.${chat.id}`, 'turn.created', { input: turn.input.filter((item) => !isEvent(item)), event: turn.input.find(isEvent)?.text ?? null })
  service.push(`chat.${chat.id}`, 'turn.streaming')
  // Not awaited, so the caller can follow the run while it writes; errors of the script are caught
  // inside.
  void perform(service, chat, run, script)
  return run
}

async function perform(service: Service, chat: Chat, run: Run, script: Script): Promise<void> {
  const { turn } = run
  let ended: Ended | undefined
  try {
    // The first to settle ends the wait. The race does not cancel a script that loses it.
    await Promise.race([script(run, { service, chat }), run.whenStopped()])
    await run.takeInjected()
  } catch (error) {
    // A thrown Ended is a planned end with its own event and outcome; other errors are logged and
    // become a failed turn that can be retried.
    if (error instanceof Ended) ended = error
    else {
      console.error('[service] the scripted assistant failed:', error)
      ended = new Ended('turn_failed', { reason: 'internal', continuable: false }, { status: 'failed', retryable: true })
    }
  }
  nameAfterFirstTurn(chat, run)
  turn.context = contextOf(chat.turns)
  // The outcome of an early end is laid on last and overrides 'completed'; after a normal end it
  // is undefined and ignored.
  Object.assign(turn, { status: 'completed', completed_at: service.now().toISOString(), permission_requests: [] }, ended?.outcome)
  // Only a completed turn moves its text to the output. A stopped or failed one keeps it as
  // partial output, which continuing needs.
  if (turn.status === 'completed') [turn.output, turn.partial_output] = [turn.partial_output, []]
  // False when a new message took the place of a waiting run. Without this check the old run would
  // remove its successor and overwrite the activity.
  const isLatest = runs(service).get(chat.id) === run
  if (isLatest) {
    runs(service).delete(chat.id)
    setActivity(service, chat, turn.status === 'failed' ? 'failed' : turn.status === 'stopped' ? null : 'unread')
  }

  const about = { turn: { id: turn.id, metadata: { context: turn.context }, refusal: turn.refusal }, turn_id: turn.id }
  const event = ended?.event ?? 'turn_complete'
  // The data of the end comes last and may override the general part.
  run.tell(event, { ...about, ...ended?.data })
  run.finish()
  // A stopped turn is announced as completed too; only a failure has an event of its own.
  if (isLatest) service.push(`chat.${chat.id}`, event === 'turn_failed' ? 'turn.failed' : 'turn.completed')
}

/**
 * The prefix of the text is all that sets an event apart from what the user wrote.
 */
function isEvent({ text: content }: Item): boolean {
  return String(content).startsWith('<chat_event>')
}

/** A chat is created under its first message; then the service finds a shorter name. */
function nameAfterFirstTurn(chat: Chat, run: Run) {
  // Once the name no longer matches the start of the question, as after a renaming by hand, it is
  // left alone.
  if (chat.turns.length > 1 || !run.question.startsWith(chat.name.slice(0, 50))) return
  const [sentence = ''] = run.question.trim().split(/[.!?\n]/)
  // Over 40 characters the text is cut there and the last, perhaps broken, word is dropped with
  // the space before it. A single word longer than that has no space to cut at and keeps its 40
  // characters.
  const name = sentence.length > 40 ? `${sentence.slice(0, 40).replace(/\s+\S*$/, '')}…` : sentence
  // A message that opens with a full stop yields no sentence and keeps its name.
  if (!name || name === chat.name) return
  chat.name = name
  run.tell('chat_name', { chat_name: name })
}

/**
 * Stores the state and tells the user's channel in one step, so that open lists follow it.
 */
export function setActivity(service: Service, chat: Chat, activity: Chat['activity']) {
  chat.activity = activity
  service.push('user.1', 'chat.activity', { chat: chat.id, activity, name: chat.name })
}
