/*
 * Checks day labels, times and years in Russian and English against a fixed `now`.
 */
import { expect, test } from 'vitest'
import { formatDateTime, formatDateWithYear } from './dates'

/**
 * Noon on 1 January puts yesterday in the previous year, so that case also crosses a year's end.
 */
const now = new Date(2026, 0, 1, 12)
const english = { locale: { value: 'en' }, t: (key: string) => key }

test.each([
  [new Date(2026, 0, 1, 9, 5), 'Сегодня, 09:05', 'panel.time.today, 9:05 AM'],
  [new Date(2025, 11, 31, 23, 59), 'Вчера, 23:59', 'panel.time.yesterday, 11:59 PM'],
  [new Date(2026, 4, 9, 0, 0), '9 мая, 00:00', 'May 9, 12:00 AM'],
  [new Date(2025, 2, 8, 18, 30), '8 марта 2025, 18:30', 'March 8, 2025, 6:30 PM'],
])('%s is %s', (date, russian, inEnglish) => {
  expect(formatDateTime(date, now)?.short).toBe(russian)
  // Some versions of `Intl` put a narrow no-break space before AM and PM; the expected texts have
  // a plain one.
  expect(formatDateTime(date.toISOString(), now, english)?.short.replaceAll('\u202F', ' ')).toBe(inEnglish)
})

test('what is no date has no text', () => {
  expect(formatDateTime('yesterday', now)).toBeNull()
})

test('a date tells its year only when that isn’t this one', () => {
  expect([formatDateWithYear('2026-03-05T12:00', 'ru-RU', now), formatDateWithYear('2025-03-05T12:00', 'en-US', now)]).toEqual(['5 марта', 'March 5, 2025'])
})
