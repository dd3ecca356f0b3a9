/*
 * Turns the requests that wait for an answer into the parts of one question. `factsOf` first boils
 * the whole list down to a few flags, and the heading, button labels and notes are chosen from
 * those flags alone, while badge, tone and line come from the single request. Nothing is kept
 * between calls. Wording comes from the `translate` that is passed in, except for the notes, which
 * stay names to be worded by each design.
 */
import type { PermissionRequest } from '~/utils/chat/records'
import type { Translate } from '~/utils/kit/translate'

/** One request as it stands in the question. */
export interface PermissionEntry {
  id: string
  badge: string
  tone: 'danger' | 'warning' | 'neutral'
  line: string
  /** Of a command: what exactly will run, and why. */
  command?: string
  reason?: string
  /** Why the automatic mode doesn't decide by itself. */
  autoReason?: string
}

/** What the user should know before answering; each design has its own words. */
export type PermissionNote = 'sensitive' | 'credentials' | 'site' | 'level' | 'admin' | 'timeout' | 'batch'

export type PermissionQuestion = ReturnType<typeof permissionQuestion>

/** Everything that the assistant asks for at once, as one question: one answer counts for all of it. */
export function permissionQuestion(requests: PermissionRequest[], translate: Translate, folderName: (id: string) => string | undefined) {
  const say: Say = (key, named = {}, count) => translate(`cards.permission.${key}`, named, count)
  const facts = factsOf(requests)
  const describe = (request: PermissionRequest) => lineOf(request, say, folderName)
  const modeLabel = (request: PermissionRequest) => badgeOf(request, say)
  return {
    ...facts, describe, modeLabel,
    heading: headingOf(facts, say),
    allowLabel: allowLabelOf(facts, say),
    projectLabel: projectLabelOf(facts, say),
    denyLabel: denyLabelOf(facts, say),
    notes: notesOf(facts),
    entries: requests.map((request): PermissionEntry => {
      const { id, level, auto, target: command, reason } = request
      // Any level but `admin` gives a warning; without a level the tone stays neutral, even in the
      // automatic mode.
      const tone = level === 'admin' ? 'danger' : level ? 'warning' : 'neutral'
      // The target becomes `command` just where `lineOf` leaves it out, so it isn't shown twice.
      // The two conditions have to stay in step.
      return { id, tone, badge: modeLabel(request), line: describe(request), ...((level || auto) && { command, reason, autoReason: auto?.reason }) }
    }),
  }
}

type Say = (key: string, named?: Record<string, unknown>, count?: number) => string
type Facts = ReturnType<typeof factsOf>

function factsOf(requests: PermissionRequest[]) {
  // The first request with a `browser` decides the kind, while `perCommand` looks at all of them:
  // a site followed by a purchase has the kind `site` and still can't be allowed for good.
  const browserReq = requests.find(({ browser }) => browser)?.browser ?? null
  const hasLevel = requests.some(({ level }) => level)
  const hasAuto = requests.some(({ auto }) => auto)
  return {
    count: requests.length,
    isBatch: requests.length > 1,
    hasLevel,
    hasAuto,
    hasAdmin: requests.some(({ level }) => level === 'admin'),
    hasForeign: requests.some(({ workspace }) => workspace),
    projectMode: requests.some(({ mode }) => mode === 'full' || mode === 'auto') ? 'full' : 'edit',
    browserReq,
    browserKind: browserReq && (browserReq.sensitive ? 'sensitive' : browserReq.action ? 'action' : 'site'),
    /** Leave can only be given for this one time. Leave for a site must not bring leave for a purchase along. */
    perCommand: hasLevel || hasAuto || requests.some(({ browser }) => browser?.action || browser?.sensitive),
  }
}

function headingOf({ isBatch, count, browserReq, hasAdmin, hasLevel, hasAuto }: Facts, say: Say): string {
  // Tested first, because with several requests the flags below may stem from different ones.
  if (isBatch) return say('batch', { n: count }, count)
  if (browserReq) {
    const { sensitive, action, site = '' } = browserReq
    if (sensitive) return say(`sensitive.${sensitive}`)
    if (action) return site ? say('wantsOnSite', { action, site }) : say('wants', { action })
    // Trimmed because an unknown site is passed as an empty string.
    return say('siteAccess', { site }).trim()
  }
  // `admin` also sets `hasLevel`, so it has to be tested first.
  if (hasAdmin) return say('admin')
  if (hasLevel) return say('unsandboxed')
  return say(hasAuto ? 'command' : 'generic')
}

function allowLabelOf({ isBatch, count, browserKind, perCommand }: Facts, say: Say): string {
  if (isBatch) return say('allowAll', { n: count })
  if (browserKind === 'site') return say('allowOnceSite')
  return say(perCommand ? 'allowOnce' : 'allow')
}

/**
 * Filled in even when `perCommand` is true, so whoever shows the button has to check that flag
 * first. A request with a `workspace` wins over the mode: leave is then named for the chat, not
 * the project.
 */
function projectLabelOf({ browserKind, hasForeign, projectMode }: Facts, say: Say): string {
  if (browserKind === 'site') return say('alwaysOnSite')
  if (hasForeign) return say('allowInChat')
  return say(projectMode === 'full' ? 'allowAllInProject' : 'allowEditsInProject')
}

function denyLabelOf({ isBatch, count, browserKind }: Facts, say: Say): string {
  if (isBatch) return say('denyAll', { n: count })
  if (browserKind === 'sensitive') return say('doItMyself')
  return say(browserKind === 'site' ? 'no' : 'deny')
}

function notesOf({ browserKind, browserReq, hasLevel, hasAdmin, hasAuto, isBatch }: Facts): PermissionNote[] {
  // The order here is the order of the notes. Several can apply at once: a command as
  // administrator gives `level` and `admin`.
  const notes: [PermissionNote, boolean][] = [
    ['sensitive', browserKind === 'sensitive'],
    ['credentials', browserReq?.sensitive === 'credentials'],
    ['site', browserKind === 'site'],
    ['level', hasLevel],
    ['admin', hasAdmin],
    ['timeout', hasAuto],
    ['batch', isBatch],
  ]
  return notes.flatMap(([note, applies]) => applies ? note : [])
}

const VERBS = new Set(`
  write_file edit_file save_to_folder run_command browser_open browser_click browser_type browser_press browser_eval
  tab_open tab_navigate tab_snapshot tab_screenshot tab_click tab_type tab_press tab_select tab_drag tab_upload tab_download
  tab_scroll tab_console tab_network tab_eval
`.trim().split(/\s+/))

function lineOf({ tool = '', target, level, auto, workspace }: PermissionRequest, say: Say, folderName: (id: string) => string | undefined): string {
  // A tool outside the list is shown by its own name, so no translation is asked for a key that
  // may not exist.
  const verb = VERBS.has(tool) ? say(`verb.${tool}`) : tool
  const action = target && !level && !auto ? `${verb}: ${target}` : verb
  // An unknown or nameless folder falls back to its id.
  return workspace ? say('inFolder', { action, folder: folderName(workspace) || workspace }) : action
}

const MODES = new Set(['read', 'edit', 'full', 'auto'])

/**
 * The first match wins. `browser_open` is tested before `browser`, because such a request may
 * carry both and would otherwise get the site badge.
 */
function badgeOf({ tool, level, browser, auto, mode }: PermissionRequest, say: Say): string {
  if (level) return say(`level.${level}`)
  if (tool === 'browser_open') return say('badge.externalSite')
  if (browser) return say(browser.sensitive ? 'badge.doItMyself' : browser.action ? 'badge.action' : 'badge.site')
  if (auto) return say('badge.sandbox')
  // An unlisted mode is shown raw; none at all gives an empty badge.
  return mode && MODES.has(mode) ? say(`mode.${mode}`) : mode ?? ''
}
