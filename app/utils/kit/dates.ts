/** What `useI18n()` gives; without it dates are Russian. */
export interface Catalog { locale: { value: string }; t: (key: string) => string }

/** "Сегодня, 09:05" and the whole date with seconds; none for what is no date. */
export function formatDateTime(date: Date | string | number, now = new Date(), catalog?: Catalog): { short: string; full: string } | null {
  const time = new Date(date)
  // An unreadable date doesn't throw but holds NaN, and would be written out as "Invalid Date".
  if (Number.isNaN(time.getTime())) return null
  const language = languageOf(catalog)
  // English gets "9:05 AM", Russian "09:05".
  const hour = language === 'en-US' ? 'numeric' : '2-digit'
  return {
    short: `${formatDayLabel(time, now, catalog)}, ${time.toLocaleTimeString(language, { hour, minute: '2-digit' })}`,
    full: time.toLocaleString(language, { day: 'numeric', month: 'long', year: 'numeric', hour, minute: '2-digit', second: '2-digit' }),
  }
}

export function formatDayLabel(date: Date, now: Date, catalog?: Catalog): string {
  // Day 0 rolls back to the end of the month before: from 1 January 2026 it gives 31 December
  // 2025. Counting by calendar day, not by 24 hours, also holds when the clocks change.
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1)
  if (isSameDay(date, now)) return catalog?.t('panel.time.today') ?? 'Сегодня'
  if (isSameDay(date, yesterday)) return catalog?.t('panel.time.yesterday') ?? 'Вчера'
  const language = languageOf(catalog)
  if (language === 'en-US') return formatDateWithYear(date, language, now)
  // By hand: Russian dates with a year would end in "г.".
  const day = formatDayMonth(date, language)
  return date.getFullYear() === now.getFullYear() ? day : `${day} ${date.getFullYear()}`
}

/** "5 марта" */
export function formatDayMonth(date: Date | string | number, locale = 'ru-RU'): string {
  return new Date(date).toLocaleDateString(locale, { day: 'numeric', month: 'long' })
}

/** "5 марта", in another year "5 марта 2025 г." */
export function formatDateWithYear(date: Date | string | number, locale = 'ru-RU', now = new Date()): string {
  const day = new Date(date)
  // Years are compared in local time, like the days.
  if (day.getFullYear() === now.getFullYear()) return formatDayMonth(day, locale)
  return day.toLocaleDateString(locale, { day: 'numeric', month: 'long', year: 'numeric' })
}

/**
 * Every locale but `en` falls back to Russian, as does a missing catalog.
 */
function languageOf(catalog: Catalog | undefined): 'en-US' | 'ru-RU' {
  return catalog?.locale.value === 'en' ? 'en-US' : 'ru-RU'
}

function isSameDay(a: Date, b: Date): boolean {
  // The date string has no time in it, so 00:00 and 23:59 of one local day are equal.
  return a.toDateString() === b.toDateString()
}
