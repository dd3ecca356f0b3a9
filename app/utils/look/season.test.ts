/*
 * Checks the calendar behind the seasonal decorations: the stage and snow level of a day, its
 * holiday, the greeting in the badge and the snow that is drawn. Dates are written without a zone,
 * so they are read as local time.
 */
import { expect, test } from 'vitest'
import { seasonGreeting } from './decorations/season-badge'
import { snowSheets } from './decorations/snow'
import { findHoliday, holidayGreeting, seasonStage, SNOW_LEVELS } from './season'

// The rows sit on both sides of the changes between stages. The time 23:59 shows that a stage
// lasts to the end of its day.
test.each([
  ['2026-10-31', 'off', 0], ['2026-11-01', 'first-snow', 1], ['2026-11-17', 'first-snow', 1], ['2026-11-18', 'winter-came', 2],
  ['2026-12-01', 'winter', 3], ['2026-12-14', 'winter', 3], ['2026-12-15', 'soon', 3], ['2026-12-31', 'eve', 4],
  ['2027-01-01', 'new-year', 3], ['2027-01-02', 'holidays', 2], ['2027-01-12', 'holidays', 2], ['2027-01-14', 'old-new-year', 2], ['2027-01-15', 'off', 0],
] as const)('%s is %s', (day, stage, snow) => {
  expect(seasonStage(new Date(`${day}T23:59`))).toBe(stage)
  expect(SNOW_LEVELS[stage]).toBe(snow)
})

// Mother's Day falls on the last Sunday of November, so its date moves with the year. Its notice
// is there 3 days ahead but not 4.
test.each([
  ['2025-11-30', false, { id: 'mother' }],
  ['2026-11-29', false, { id: 'mother' }],
  ['2027-11-28', false, { id: 'mother' }],
  ['2026-11-26', false, { id: 'motherSoon', days: 3 }],
  ['2026-11-25', false, undefined],
  ['2026-11-16', true, { id: 'gtaSoon', days: 3 }],
  ['2026-11-19', true, { id: 'gta' }],
  ['2026-11-19', false, undefined],
  ['2026-12-12', false, { id: 'constitution' }],
  ['2027-01-07', false, { id: 'christmas' }],
])('holiday of %s (main domain: %s)', (day, isMain, expected) => {
  expect(findHoliday(new Date(`${day}T20:00`), isMain)).toEqual(expected)
})

test('the greeting has a text of its own without the catalog', () => {
  expect(holidayGreeting(new Date('2026-11-28T10:00'))).toBe('До Дня матери 1 день 💐')
  expect(holidayGreeting(new Date('2026-06-01T10:00'))).toBeUndefined()
})

// Minutes are rounded up: 30 seconds before midnight still reads as 1 minute.
test.each([
  ['2027-11-18T10:00', 'santaBirthday', 'santa'],
  ['2026-11-20T10:00', undefined, undefined],
  ['2026-12-14T10:00', 'countdownDays 18', 'countdown'],
  ['2026-12-31T23:00', 'countdownHours 1', 'eve'],
  ['2026-12-31T22:30', 'countdownHoursMinutes 1 30', 'eve'],
  ['2026-12-31T23:30', 'countdownMinutes 30', 'eve'],
  ['2026-12-31T23:59:30', 'countdownMinutes 1', 'eve'],
  ['2027-01-01T00:00', 'newYear', 'newYear'],
  ['2027-01-07T10:00', 'christmas 0', 'christmas'],
  ['2027-01-08T10:00', 'warm', 'warm'],
])('the badge at %s says %s', (now, text, topic) => {
  // Returns the last part of the key and the values, so a row can check both without real texts.
  const say = (key: string, named: Record<string, unknown> = {}) => [key.split('.').at(-1), ...Object.values(named)].join(' ')
  const greeting = seasonGreeting(new Date(now), true, say)
  expect([greeting?.text, greeting?.topic]).toEqual([text, topic])
})

test('a little snow falls near, much snow also far away and with crystals', () => {
  // For each sheet, the number of flakes and of crystals, counted in the image text.
  const count = (level: number) => snowSheets('eve', level, 'dark', 1400).map(({ image }) => [image.match(/circle/g)!.length, image.match(/stroke-width/g)?.length ?? 0])
  expect(count(1)).toEqual([[7, 0]])
  expect(count(4)).toEqual([[30, 0], [22, 2]])
})
