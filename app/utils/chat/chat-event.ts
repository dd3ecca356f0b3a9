/*
 * Parses event texts into jobs and notes by matching fixed phrases, and words them through a
 * translator or, without one, the Russian texts kept here. Jobs are read by a scan that moves
 * forward through the text, since their commands and outputs can hold almost anything; folder and
 * device notes are searched for separately. The shared patterns keep their position between calls,
 * so it is set before each use.
 */
import { fillText, type Translate } from '~/utils/kit/translate'

// What the service writes into a chat besides the user's own words: a background job ended, a folder was
// connected, the link to the device dropped. The phrases are the service's, word for word.

export const CHAT_EVENT_TAG = '<chat_event>'

export type ChatEventItem =
  | { kind: 'job'; command: string; cwd: string | null; state: string; short: string; tone: 'success' | 'error' | 'stopped'; output: string | null }
  | { kind: 'note'; icon: 'folder' | 'unplugged' | 'plugged'; text: string }

export function isChatEventText(text: string | null | undefined): boolean {
  return text?.trimStart().startsWith(CHAT_EVENT_TAG) ?? false
}

/** The jobs and notes of an event text, jobs first. Commands and outputs come from outside: show them as text only. */
export function parseChatEvent(text: string, translate?: Translate): ChatEventItem[] {
  const say = (key: keyof typeof RUSSIAN, named?: Record<string, unknown>) =>
    translate ? translate(`cards.chatEvent.${key}`, named ?? {}) : fillText(RUSSIAN[key], named)
  return [...jobs(text, say), ...folderNotes(text, say), ...deviceNotes(text, say)]
}

/** The end of a game is told by its card; every other event shows, if only as an automatic one. */
export function showsChatEvent(text: string): boolean {
  // A text with a recognised job or note shows even if it also mentions the end of a game.
  return parseChatEvent(text).length > 0 || !text.includes('game on the board finished')
}

const RUSSIAN = {
  jobSucceeded: 'завершилась успешно',
  jobFailed: 'завершилась с кодом {code}',
  jobStopped: 'остановлена',
  'kill.user': 'остановлена вами',
  'kill.idle': 'остановлена: чат долго молчал',
  'kill.folder': 'остановлена: папку отключили',
  'kill.client': 'остановлена: клиент на компьютере выключен',
  'kill.timeLimit': 'остановлена: вышло время задачи',
  'kill.restarted': 'остановлена: компьютер чата перезапустился',
  folderConnected: 'Папка подключена',
  folderDisconnected: 'Папка отключена',
  folderConnectedNamed: 'Папка «{name}» подключена',
  folderDisconnectedNamed: 'Папка «{name}» отключена',
  deviceLost: 'Связь с компьютером потеряна',
  deviceRestored: 'Связь с компьютером восстановлена',
}

type Say = (key: keyof typeof RUSSIAN, named?: Record<string, unknown>) => string

/**
 * The first phrase found in the outcome decides; without a match the plain 'jobStopped' is used.
 */
const JOB_KILL_REASONS: [phrase: string, key: keyof typeof RUSSIAN][] = [
  ['stopped by the user', 'kill.user'],
  ['without activity', 'kill.idle'],
  ['folder was disconnected', 'kill.folder'],
  ['client on the machine stopped', 'kill.client'],
  ['reached the time limit', 'kill.timeLimit'],
  ['chat computer restarted', 'kill.restarted'],
]

const JOB_START = 'Background job `'
/**
 * Matches from the backtick that closes the command: an optional directory, the closing bracket,
 * then an outcome whose full stop ends the line. The first group is the directory, the second the
 * outcome.
 */
const JOB_OUTCOME = /`(?: in ([^\n]{1,4096}?))?\) ((?:exited|stopped)[^\n]*\.)(?=\n|$)/g
/**
 * Sticky, so that the output has to follow the outcome directly, with nothing but whitespace
 * between.
 */
const LAST_OUTPUT = /\s*Last output:\r?\n/y
/**
 * A blank line alone doesn't end an output, as outputs may contain some; it has to be followed by
 * one of these known openings, or the closing tag has to come.
 */
const CHAT_EVENT_SECTION_END = /\n\n(?:Background job `|Connection to the user's device|The user (?:connected|disconnected) the |Decide what to do next|Take this into account|The user's message follows|<\/chat_event>)|\n<\/chat_event>/g

function jobs(text: string, say: Say): ChatEventItem[] {
  const found: ChatEventItem[] = []
  let at = text.indexOf(JOB_START)
  while (at >= 0) {
    // Matches the rest of the job's id and the opening of its command. After a match, lastIndex is
    // where the command starts.
    const head = /[^`\n]+` \(`/y
    head.lastIndex = at + JOB_START.length
    // Kept before the test, because a failed test resets lastIndex to 0; the search then goes on
    // just behind this opening phrase.
    let end = head.lastIndex
    if (head.test(text)) {
      // The command may hold backticks and line breaks of its own: it ends where an outcome follows.
      JOB_OUTCOME.lastIndex = head.lastIndex
      const match = JOB_OUTCOME.exec(text)
      // The search ran to the end of the text, so no later job can have an outcome either.
      if (!match) break
      const output = outputAfter(text, JOB_OUTCOME.lastIndex)
      // Going on behind the output keeps a job phrase quoted inside it from being read as another
      // job.
      end = output.end
      found.push({ kind: 'job', command: text.slice(head.lastIndex, match.index), cwd: match[1] ?? null, ...outcome(match[2]!, say), output: output.text })
    }
    at = text.indexOf(JOB_START, end)
  }
  return found
}

/**
 * A number after 'exited with code' decides between success and error, and anything else counts as
 * stopped. For 'stopped by the user.' the state names the reason while the short form says only
 * that it stopped.
 */
function outcome(words: string, say: Say): { state: string; short: string; tone: 'success' | 'error' | 'stopped' } {
  const code = /exited with code (\d+)/.exec(words)?.[1]
  if (code !== undefined) {
    const state = Number(code) === 0 ? say('jobSucceeded') : say('jobFailed', { code })
    return { state, short: state, tone: Number(code) === 0 ? 'success' : 'error' }
  }
  const reason = JOB_KILL_REASONS.find(([phrase]) => words.includes(phrase))?.[1] ?? 'jobStopped'
  return { state: say(reason), short: say('jobStopped'), tone: 'stopped' }
}

function outputAfter(text: string, from: number): { text: string | null; end: number } {
  LAST_OUTPUT.lastIndex = from
  if (!LAST_OUTPUT.test(text)) return { text: null, end: from }
  const start = LAST_OUTPUT.lastIndex
  // An empty output ends with the line break that opened it.
  CHAT_EVENT_SECTION_END.lastIndex = start - 1
  const end = CHAT_EVENT_SECTION_END.exec(text)?.index ?? text.length
  // The end can lie one before the start when the output is empty, because the search begins at
  // the preceding line break; the maximum then gives an empty slice. Without any end mark the
  // output runs to the end of the text.
  const output = text.slice(start, Math.max(start, end))
  return { text: output.trim() ? output : null, end: Math.max(start, end) }
}

function folderNotes(text: string, say: Say): ChatEventItem[] {
  // The name is optional: without a quoted one the general text is used.
  return [...text.matchAll(/The user (connected|disconnected) the folder(?: "([^"\n]+)")?/g)].map(([, change, name]) => {
    const key = change === 'connected' ? 'folderConnected' : 'folderDisconnected'
    return { kind: 'note', icon: 'folder', text: name ? say(`${key}Named`, { name }) : say(key) }
  })
}

/**
 * Looks only at what follows the phrase on the same line. Each kind gives at most one note however
 * often it occurs, and 'lost' comes before 'restored' whatever their order in the text.
 */
function deviceNotes(text: string, say: Say): ChatEventItem[] {
  const lines = text.split('\n').map((line) => line.split('Connection to the user\'s device')).filter(({ length }) => length > 1)
  const tells = (words: string) => lines.some(([, ...after]) => after.some((rest) => rest.includes(words)))
  return [
    ...(tells('is lost') ? [{ kind: 'note', icon: 'unplugged', text: say('deviceLost') } as const] : []),
    ...(tells('is restored') ? [{ kind: 'note', icon: 'plugged', text: say('deviceRestored') } as const] : []),
  ]
}
