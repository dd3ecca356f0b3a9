/*
 * Picks the text of the season badge and the topic of its prompts, or undefined when the day has
 * nothing to say. A holiday found for the moment wins; only without one does the stage of the
 * season decide. On the eve the time left is counted in minutes and a helper words it in hours and
 * minutes.
 */
import { daysBetween, findHoliday, type Holiday, holidayGreeting, seasonStage } from '~/utils/look/season'
import type { Translate } from '~/utils/kit/translate'

/** What the badge says, and the topic of the prompts it suggests. */
export interface SeasonGreeting { text: string; topic: keyof typeof IDEA_COUNTS }

/** Prompts of each topic in the catalog. */
export const IDEA_COUNTS = {
  gta: 4, mother: 4, winterFirst: 4, constitution: 3, christmas: 3, students: 4, santa: 3, countdown: 4, eve: 3, newYear: 3, warm: 3, oldNewYear: 3,
}

/**
 * Several ids may share a topic, as `gta` and `gtaSoon` do. The Record type refuses to compile
 * while a holiday id has no topic here.
 */
const HOLIDAY_TOPICS: Record<Holiday['id'], SeasonGreeting['topic']> = {
  gta: 'gta', gtaSoon: 'gta', mother: 'mother', motherSoon: 'mother', winter: 'winterFirst', constitution: 'constitution', christmas: 'christmas', students: 'students',
}

export function seasonGreeting(now: Date, isMain: boolean, translate: Translate): SeasonGreeting | undefined {
  const holiday = findHoliday(now, isMain)
  // The `!` relies on holidayGreeting having a text whenever findHoliday, given the same `now` and
  // `isMain`, has found a holiday.
  if (holiday) return { text: holidayGreeting(now, isMain, translate)!, topic: HOLIDAY_TOPICS[holiday.id] }

  const say = (key: string, named?: Record<string, unknown>, count?: number) => translate(`pages.season.${key}`, named, count)
  const newYear = new Date(now.getFullYear() + 1, 0, 1)
  switch (seasonStage(now)) {
    case 'winter-came': return now.getDate() === 18 ? { text: say('santaBirthday'), topic: 'santa' } : undefined
    case 'winter':
    case 'soon': {
      const days = daysBetween(now, newYear)
      return { text: say('countdownDays', { n: days }, days), topic: 'countdown' }
    }
    // Rounding up counts a started minute as whole: 90 seconds before midnight gives 2, and 0 is
    // not reached before the year turns.
    case 'eve': return { text: countdown(Math.ceil((newYear.getTime() - now.getTime()) / 60_000), say), topic: 'eve' }
    case 'new-year': return { text: say('newYear'), topic: 'newYear' }
    case 'holidays': return { text: say('warm'), topic: 'warm' }
    case 'old-new-year': return { text: say('oldNewYear'), topic: 'oldNewYear' }
    default: return undefined
  }
}

function countdown(left: number, say: Translate): string {
  // 125 minutes become 2 and 5, 120 name the hours alone, and 45 name the minutes alone.
  const [h, m] = [Math.floor(left / 60), left % 60]
  if (h === 0) return say('countdownMinutes', { n: m }, m)
  return m === 0 ? say('countdownHours', { h }) : say('countdownHoursMinutes', { h, m })
}
