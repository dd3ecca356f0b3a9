/** What `useI18n()` gives; without it dates are Russian. */
export interface Catalog { locale: { value: string }; t: (key: string) => string }

/** "Сегодня, 09:05" and the whole date with seconds; none for what is no date. */
export function formatDateTime(date: Date | string | number, now = new Date(), catalog?: Catalog): { short: string; full: string } | null {
  const time = new Date(date)
  if (Number.isNaN(time.getTime())) return null
  const language = languageOf(catalog)
  const hour = language === 'en-US' ? 'numeric' : '2-digit'
  return {
    short: `${formatDayLabel(time, now, catalog)}, ${time.toLocaleTimeString(language, { hour, minute: '2-digit' })}`,
    full: time.toLocaleString(language, { day: 'numeric', month: 'long', year: 'numeric', hour, minute: '2-digit', second: '2-digit' }),
  }
}

export function formatDayLabel(date: Date, now: Date, catalog?: Catalog): string {
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1)
  if (isSameDay(date, now)) return catalog?.t('panel.time.today') ?? 'Сегодня'
  if (isSameDay(date, yesterday)) return catalog?.t('panel.time.yesterday') ?? 'Вчера'
  const language = languageOf(catalog)
  const isThisYear = date.getFullYear() === now.getFullYear()
  if (language === 'en-US') return date.toLocaleDateString(language, { day: 'numeric', month: 'long', ...(!isThisYear && { year: 'numeric' }) })
  // By hand: Russian dates with a year would end in "г.".
  const day = date.toLocaleDateString(language, { day: 'numeric', month: 'long' })
  return isThisYear ? day : `${day} ${date.getFullYear()}`
}

function languageOf(catalog: Catalog | undefined): 'en-US' | 'ru-RU' {
  return catalog?.locale.value === 'en' ? 'en-US' : 'ru-RU'
}

function isSameDay(a: Date, b: Date): boolean {
  return a.toDateString() === b.toDateString()
}
