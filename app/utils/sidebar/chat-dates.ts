/*
 * Sorts chats into labelled date groups. A chat is either pinned or gets a bucket by the calendar
 * days between its last activity and now, and chats with the same bucket key share a group.
 * Nothing is sorted here: groups and their members follow the order of the input. Labels come from
 * the translator if one is given, otherwise from the Russian table.
 */
import type { Translate } from '~/utils/kit/translate'
import type { ChatSummary } from '~/utils/sidebar/chat-list'

export interface DateBucket { key: string; label: string }

export interface ChatDateGroup extends DateBucket { chats: ChatSummary[] }

const DAY = 86_400_000
const WEEKDAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']
/**
 * Indexed by `getMonth()`, which counts from 0: the key `m-2` is March. `WEEKDAYS` likewise
 * follows `getDay()`, with Sunday first.
 */
const MONTHS = ['january', 'february', 'march', 'april', 'may', 'june', 'july', 'august', 'september', 'october', 'november', 'december']

/** For callers without the catalogs. */
const RUSSIAN: Record<string, string> = {
  'pinned': 'Закрепленные', 'today': 'Сегодня', 'yesterday': 'Вчера',
  'weeksAgo.w1': 'Неделю назад', 'weeksAgo.w2': 'Две недели назад', 'weeksAgo.w3': 'Три недели назад',
  'weekdays.sunday': 'Воскресенье', 'weekdays.monday': 'Понедельник', 'weekdays.tuesday': 'Вторник', 'weekdays.wednesday': 'Среда',
  'weekdays.thursday': 'Четверг', 'weekdays.friday': 'Пятница', 'weekdays.saturday': 'Суббота',
  'months.january': 'Январь', 'months.february': 'Февраль', 'months.march': 'Март', 'months.april': 'Апрель', 'months.may': 'Май', 'months.june': 'Июнь',
  'months.july': 'Июль', 'months.august': 'Август', 'months.september': 'Сентябрь', 'months.october': 'Октябрь', 'months.november': 'Ноябрь', 'months.december': 'Декабрь',
}

/** Pinned chats first, then by the day of their last activity: each group stands where its first chat does. `isUtc` until the page knows its time zone. */
export function groupChatsByDate(chats: ChatSummary[], now = new Date(), isUtc = false, translate?: Translate): ChatDateGroup[] {
  const groups = new Map<string, ChatDateGroup>()
  for (const chat of chats) {
    const bucket = chat.is_pinned
      ? { key: 'pinned', label: say('pinned', translate) }
      : chatDateBucket(new Date(chat.last_activity_at ?? chat.created_at), now, isUtc, translate)
    const group = groups.get(bucket.key) ?? { ...bucket, chats: [] }
    group.chats.push(chat)
    // Setting a key again keeps its place in the map, so a group stays where its first chat put
    // it.
    groups.set(bucket.key, group)
  }
  return [...groups.values()]
}

export function chatDateBucket(date: Date, now: Date, isUtc: boolean, translate?: Translate): DateBucket {
  const [then, today] = [calendarDay(date, isUtc), calendarDay(now, isUtc)]
  // Both starts are midnights in UTC, so this is a whole number and `=== 1` below is exact.
  const days = (today.start - then.start) / DAY
  // A date later than today counts as today, too.
  if (days <= 0) return { key: 'today', label: say('today', translate) }
  if (days === 1) return { key: 'yesterday', label: say('yesterday', translate) }
  if (days < 7) return { key: `d-${days}`, label: say(`weekdays.${WEEKDAYS[then.weekday]}`, translate) }
  // 28 and 29 days would give week 4, which has no label; the cap makes it 3.
  const weeks = Math.min(Math.floor(days / 7), 3)
  if (days < 30) return { key: `w-${weeks}`, label: say(`weeksAgo.w${weeks}`, translate) }
  // From 30 days on: seen on 31 March, 1 March gets its month, while 31 December gets its year.
  if (then.year === today.year) return { key: `m-${then.month}`, label: say(`months.${MONTHS[then.month]}`, translate) }
  return { key: `y-${then.year}`, label: String(then.year) }
}

/** Its start is counted in UTC, where every day has 24 hours: the clocks may have changed between two dates. */
function calendarDay(date: Date, isUtc: boolean) {
  const [year, month, day, weekday] = isUtc
    ? [date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate(), date.getUTCDay()]
    : [date.getFullYear(), date.getMonth(), date.getDate(), date.getDay()]
  return { year, month, weekday, start: Date.UTC(year, month, day) }
}

function say(key: string, translate?: Translate): string {
  // Without a translator the key must be in the table: `!` checks nothing at run time.
  return translate ? translate(`sidebar.dates.${key}`) : RUSSIAN[key]!
}
