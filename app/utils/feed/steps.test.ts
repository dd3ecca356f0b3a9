/*
 * Checks the titles, durations, elapsed time and looks of steps. Partial steps are cast to the
 * full type, so a case holds little more than the fields it is about.
 */
import { expect, test } from 'vitest'
import type { FeedThinkingBlock, FeedToolStep } from './records'
import { formatStepDuration, formatStepTitle, stepElapsedSeconds, stepKindStyle, STEP_KINDS } from './steps'

const TEXTS: Record<string, string> = { 'sign': 'Создание изображения (это может занять несколько минут)...', 'feed.steps.externalService': 'Внешний сервис' }
/**
 * An unknown key comes back as itself, so a test can expect the key.
 */
const translate = (key: string) => TEXTS[key] ?? key

test.each([
  [0.4, '<1 с'], [59.4, '59 с'], [59.6, '1 мин 0 с'], [61, '1 мин 1 с'], [125.2, '2 мин 5 с'], [119.7, '2 мин 0 с'],
])('%s seconds read as %s', (seconds, text) => {
  expect(formatStepDuration(seconds)).toBe(text)
})

// A caption replaces service and tool name; an empty service falls back to the translated general
// name.
test.each<[Partial<FeedToolStep>, string]>([
  [{ titleKey: 'sign', target: 'кот' }, 'Создание изображения кот'],
  [{ title: 'Свой' }, 'Свой'],
  [{}, ''],
  [{ mcp: { service: '', icon: '', tool: 'Create issue', caption: '' } }, 'Внешний сервис · Create issue'],
  [{ mcp: { service: 'Трекер', icon: '', tool: 'Create issue', caption: 'Завожу задачу' } }, 'Завожу задачу'],
])('the tool step %o is titled %s', (step, title) => {
  expect(formatStepTitle({ kind: 'tool', tool: 'search', ...step } as FeedToolStep, translate)).toBe(title)
})

test('a thought without a title says whether it goes on', () => {
  const titles = (['running', 'done'] as const).map((status) => formatStepTitle({ kind: 'thinking', id: '', text: ' ', status }, translate))
  expect(titles).toEqual(['feed.steps.thinking', 'feed.steps.thoughts'])
})

test('time runs from a seen start to the end, and never backwards', () => {
  // With now at 4000, a start at 5000 would give -1 second and is held at 0; a start of 0 counts
  // as unseen, or it would give 4 seconds.
  expect([{ startedAt: 5000 }, { startedAt: 1000, endedAt: 2500 }, {}, { startedAt: 0 }].map((step) => stepElapsedSeconds(step, 4000))).toEqual([0, 1.5, 0, 0])
})

test('a service of its own looks like one, whatever its tool does', () => {
  const step = { kind: 'tool', tool: 'image' } as FeedToolStep
  expect(stepKindStyle(step)).toBe(STEP_KINDS.image)
  expect(stepKindStyle({ ...step, mcp: { service: '', icon: '', tool: '', caption: '' } }).ink).toBe('oklch(0.55 0.13 250)')
  expect(stepKindStyle({ kind: 'thinking' } as FeedThinkingBlock)).toBe(STEP_KINDS.thinking)
})
