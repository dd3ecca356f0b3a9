/*
 * Turns a step of an answer into what a reader sees of it: an icon with a colour, a title and a
 * duration. `stepElapsedSeconds` gives the seconds that `formatStepDuration` puts into words.
 * Texts come through the `translate` that the caller passes; only durations have built-in ones to
 * fall back on.
 */
import type { FeedBlock, FeedStep, FeedToolStep, ToolCategory } from '~/utils/feed/records'
import { splitThinkingTitle } from '~/utils/feed/thinking-title'
import { fillText, type Translate } from '~/utils/kit/translate'

export interface StepKindStyle { icon: string; ink: string }

/** How each kind of step looks; folders and browsers take their colours from here, too. */
export const STEP_KINDS: Record<ToolCategory | 'thinking', StepKindStyle> = {
  thinking: { icon: 'i-lucide-brain', ink: 'oklch(0.58 0.15 320)' },
  search: { icon: 'i-lucide-search', ink: 'oklch(0.55 0.14 250)' },
  read: { icon: 'i-lucide-globe', ink: 'oklch(0.53 0.12 210)' },
  code: { icon: 'i-lucide-code-xml', ink: 'oklch(0.52 0.16 290)' },
  document: { icon: 'i-lucide-file-text', ink: 'oklch(0.55 0.15 38)' },
  files: { icon: 'i-lucide-folder', ink: 'oklch(0.56 0.13 85)' },
  browser: { icon: 'i-lucide-app-window', ink: 'oklch(0.52 0.12 165)' },
  image: { icon: 'i-lucide-image', ink: 'oklch(0.56 0.16 350)' },
  video: { icon: 'i-lucide-clapperboard', ink: 'oklch(0.55 0.15 15)' },
  write: { icon: 'i-lucide-file-output', ink: 'oklch(0.54 0.13 140)' },
  shell: { icon: 'i-lucide-terminal', ink: 'oklch(0.5 0.1 230)' },
  app: { icon: 'i-lucide-layout-grid', ink: 'oklch(0.55 0.15 275)' },
}

/** Of every tool that an external service offers. */
export const EXTERNAL_SERVICE_STYLE: StepKindStyle = { icon: 'i-lucide-plug', ink: 'oklch(0.55 0.13 250)' }

/**
 * `answerSegments` builds its chains on this guard. A kind added to `FeedStep` must be added here
 * too, as the compiler doesn't compare the two.
 */
export function isStep(block: FeedBlock): block is FeedStep {
  return block.kind === 'thinking' || block.kind === 'tool'
}

export function stepKindStyle(step: FeedStep): StepKindStyle {
  if (step.kind === 'thinking') return STEP_KINDS.thinking
  // `mcp` goes first, so an external tool of category `image` shows the plug and not the picture.
  return step.mcp ? EXTERNAL_SERVICE_STYLE : STEP_KINDS[step.tool]
}

export function formatStepTitle(step: FeedStep, translate: Translate): string {
  if (step.kind === 'thinking') {
    return splitThinkingTitle(step.text).title ?? translate(step.status === 'running' ? 'feed.steps.thinking' : 'feed.steps.thoughts')
  }
  const title = baseTitle(step, translate)
  return step.target ? `${title} ${step.target}` : title
}

/** Up to now, while the step runs. A start that nobody saw is missing or 0. */
export function stepElapsedSeconds({ startedAt, endedAt }: Pick<FeedStep, 'startedAt' | 'endedAt'>, now = Date.now()): number {
  const end = endedAt ?? now
  // `||` and not `??`, so that a start of 0 falls back to the end and gives 0 instead of the time
  // since 1970.
  return Math.max(0, end - (startedAt || end)) / 1000
}

/** Without the catalogs the text is Russian. */
export function formatStepDuration(seconds: number, translate: Translate = russian): string {
  // Tested before rounding, or 0.6 would read as one second.
  if (seconds < 1) return translate('feed.steps.lessThanSecond')
  const whole = Math.round(seconds)
  if (whole < 60) return translate('feed.steps.seconds', { s: whole })
  // There are no hours: 3700 gives 61 minutes and 40 seconds.
  return translate('feed.steps.minutes', { m: Math.floor(whole / 60), s: whole % 60 })
}

function baseTitle({ mcp, titleKey, title }: FeedToolStep, translate: Translate): string {
  if (mcp) return mcp.caption || `${mcp.service || translate('feed.steps.externalService')} · ${mcp.tool}`
  // Only a translated title loses its remarks; a step's own `title` stays as written.
  return titleKey ? withoutRemarks(translate(titleKey)) : title ?? ''
}

/** The names of tools are written for running ones: "Создание изображения (это может занять несколько минут)...". */
function withoutRemarks(title: string): string {
  // Remarks go first, so that dots standing before a remark are at the end when their turn comes.
  return title.replace(/\s*\([^()]*\)/g, '').replace(/(?:\.{3}|…)$/, '').trim()
}

const RUSSIAN: Record<string, string> = {
  'feed.steps.lessThanSecond': '<1 с',
  'feed.steps.seconds': '{s} с',
  'feed.steps.minutes': '{m} мин {s} с',
}

function russian(key: string, named?: Record<string, unknown>): string {
  // `!` hides a missing key from the compiler, so each key that `formatStepDuration` uses must be
  // in `RUSSIAN`.
  return fillText(RUSSIAN[key]!, named)
}
