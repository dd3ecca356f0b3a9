/*
 * Turns a calendar date into a season stage and, separately, into a holiday with its greeting.
 * Stages come from the local month and day alone, while holidays compare whole-day distances first
 * and fixed dates last. A found holiday becomes a translation key, which goes to the caller's
 * translator or to the Russian texts built in here.
 */
import type { Translate } from '~/utils/kit/translate'

export type SeasonStage = 'first-snow' | 'winter-came' | 'winter' | 'soon' | 'eve' | 'new-year' | 'holidays' | 'old-new-year' | 'off'

export const SNOW_LEVELS: Record<SeasonStage, number> = {
  'first-snow': 1, 'winter-came': 2, 'winter': 3, 'soon': 3, 'eve': 4, 'new-year': 3, 'holidays': 2, 'old-new-year': 2, 'off': 0,
}
/**
 * Spread into `DEEP_STAGES` below, so a stage added here counts as deep too.
 */
export const FESTIVE_STAGES: readonly SeasonStage[] = ['soon', 'eve', 'new-year', 'holidays', 'old-new-year']
export const DEEP_STAGES: readonly SeasonStage[] = ['winter', ...FESTIVE_STAGES]

/** 19 November 2026. */
export const GAME_RELEASE_DAY = new Date(2026, 10, 19)

const DAY = 24 * 60 * 60 * 1000
/**
 * Months count from zero, as `Date` gives them.
 */
const [JANUARY, NOVEMBER, DECEMBER] = [0, 10, 11]

export function seasonStage(date: Date): SeasonStage {
  const day = date.getDate()
  switch (date.getMonth()) {
    case NOVEMBER: return day <= 17 ? 'first-snow' : 'winter-came'
    case DECEMBER:
      // 14 December is still 'winter', the 15th to the 30th are 'soon', and only the 31st is
      // 'eve'.
      if (day <= 14) return 'winter'
      return day <= 30 ? 'soon' : 'eve'
    case JANUARY:
      if (day === 1) return 'new-year'
      if (day <= 12) return 'holidays'
      return day <= 14 ? 'old-new-year' : 'off'
    default: return 'off'
  }
}

export interface Holiday {
  id: 'gta' | 'gtaSoon' | 'mother' | 'motherSoon' | 'winter' | 'constitution' | 'christmas' | 'students'
  /** Until it comes. */
  days?: number
}

const FIXED_HOLIDAYS: [month: number, day: number, id: Holiday['id']][] = [
  [DECEMBER, 1, 'winter'], [DECEMBER, 12, 'constitution'], [JANUARY, 7, 'christmas'], [JANUARY, 25, 'students'],
]

/** The holiday of the day, or one within three days. The game's release is told on the main domain only. */
export function findHoliday(date: Date, isMain = false): Holiday | undefined {
  // Order is precedence: release, then Mother's Day, then fixed dates. Past days give negative
  // numbers, which match neither check.
  const toRelease = daysBetween(date, GAME_RELEASE_DAY)
  if (isMain && toRelease === 0) return { id: 'gta' }
  if (isMain && isSoon(toRelease)) return { id: 'gtaSoon', days: toRelease }

  const toMothersDay = daysBetween(date, mothersDay(date.getFullYear()))
  if (toMothersDay === 0) return { id: 'mother' }
  if (isSoon(toMothersDay)) return { id: 'motherSoon', days: toMothersDay }

  // Fixed holidays match on their very day only, without a countdown.
  const fixed = FIXED_HOLIDAYS.find(([month, day]) => month === date.getMonth() && day === date.getDate())
  return fixed && { id: fixed[2] }
}

export function holidayGreeting(date: Date, isMain = false, translate: Translate = builtInText): string | undefined {
  const holiday = findHoliday(date, isMain)
  if (!holiday) return undefined
  // Only the "soon" holidays carry days; the others pass 0.
  const days = holiday.days ?? 0
  return translate(`pages.season.holiday.${holiday.id}`, { n: days }, days)
}

export function isSameDay(one: Date, other: Date): boolean {
  return daysBetween(one, other) === 0
}

/** Whole days from midnight to midnight, also over a change of the clocks. */
export function daysBetween(from: Date, to: Date): number {
  // Rounding absorbs a clock change: a day of 23 hours gives 0.96, which still counts as 1.
  return Math.round((midnight(to) - midnight(from)) / DAY)
}

function midnight(date: Date): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime()
}

/** The last Sunday of November. */
function mothersDay(year: number): Date {
  // Day 0 of December is 30 November. In 2026 that is a Monday, `getDay()` 1, so 30 - 1 gives
  // Sunday the 29th.
  const lastOfNovember = new Date(year, DECEMBER, 0)
  return new Date(year, NOVEMBER, lastOfNovember.getDate() - lastOfNovember.getDay())
}

function isSoon(days: number): boolean {
  return days >= 1 && days <= 3
}

function builtInText(key: string, named: Record<string, unknown> = {}): string {
  // Two word forms are enough because countdowns run from 1 to 3.
  const days = `${Number(named.n)} ${named.n === 1 ? 'день' : 'дня'}`
  const texts: Record<Holiday['id'], string> = {
    gta: 'С выходом GTA VI 🌴',
    gtaSoon: `До GTA VI ${days} 🎮`,
    mother: 'С Днём матери 💐',
    motherSoon: `До Дня матери ${days} 💐`,
    winter: 'С первым днём зимы ❄️',
    constitution: 'С Днём Конституции 📜',
    christmas: 'С Рождеством ✨',
    students: 'С Днём студента 🎓',
  }
  // The last part of the key picks the text: `pages.season.holiday.mother` gives `mother`.
  return texts[key.split('.').at(-1) as Holiday['id']]
}
