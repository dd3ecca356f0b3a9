import { panelState, setPinnedOpen } from '~/composables/panel/panelState'
import type { FeedAnswer } from '~/utils/feed/records'
import type { DocViewExtras, PanelDoc, WorkTab } from '~/utils/panel/panel-view'

/** Below this window width a plan would cover the chat. */
const PLAN_FITS_FROM = 760

// ── Steps and plan of a reply ──

export function toggleWorkView(message: FeedAnswer, tab: WorkTab = 'steps', group?: string): void {
  const { view } = panelState
  if (view?.kind === 'work' && view.message.id === message.id && view.tab === tab && view.group === group) return closePanelView()
  panelState.view = { kind: 'work', message, tab, group }
}

/** Of any tab and any run of steps, unless they are given. */
export function isWorkViewOpen(messageId: string, tab?: WorkTab, group?: string): boolean {
  const { view } = panelState
  return view?.kind === 'work' && view.message.id === messageId && (!tab || view.tab === tab) && (!group || !view.group || view.group === group)
}

/** A reply that makes a plan shows it, unless the user looks at something of their own choice. */
export function autoOpenPlan(message: FeedAnswer): void {
  const { view, hidden } = panelState
  if (window.innerWidth < PLAN_FITS_FROM || hidden.has(message.id) || view?.kind === 'doc') return
  if (view?.kind === 'work' && view.message.id === message.id && !view.auto) return
  panelState.view = { kind: 'work', message, tab: 'plan' }
}

/** Open steps move on to the newest reply. */
export function followWorkMessage(message: FeedAnswer): void {
  const { view } = panelState
  if (view?.kind === 'work' && view.message.id !== message.id) panelState.view = { kind: 'work', message, tab: 'steps', auto: true }
}

// ── Sources ──

export function toggleSourcesView(message: FeedAnswer): void {
  if (isSourcesViewOpen(message.id)) closePanelView()
  else panelState.view = { kind: 'sources', message }
}

export function isSourcesViewOpen(messageId: string): boolean {
  const { view } = panelState
  return view?.kind === 'sources' && view.message.id === messageId
}

// ── Documents ──

export function toggleDocView(doc: PanelDoc): void {
  const artifact = doc.remote?.artifact
  const { pinned } = panelState
  if (artifact?.app_id && artifact.app_id === pinned?.app_id) {
    if ((artifact.version ?? 0) > (pinned.file?.artifact?.version ?? 0)) reloadPinnedApp?.()
    return showPinnedApp()
  }
  if (isDocViewOpen(doc.key)) closePanelView()
  else openDocView(doc)
}

export function openDocView(doc: PanelDoc, extras: DocViewExtras = {}): void {
  panelState.view = { kind: 'doc', doc, ...extras }
}

export function isDocViewOpen(key: string): boolean {
  const { view } = panelState
  return view?.kind === 'doc' && view.doc.key === key
}

/** Which version of a document is shown. */
export function docViewVersion(key: string): number | null {
  const { view } = panelState
  return (view?.kind === 'doc' && view.doc.key === key && view.doc.remote?.artifact?.version) || null
}

/** The user has seen that a newer version took the place of an older one. */
export function refreshDocView(): void {
  const { view } = panelState
  if (view?.kind === 'doc') openDocView(view.doc, { pinned: view.pinned })
}

// ── The chat's computer and browser ──

export function toggleComputerView(): void {
  if (isComputerViewOpen()) closePanelView()
  else panelState.view = { kind: 'computer' }
}

export function isComputerViewOpen(): boolean {
  return panelState.view?.kind === 'computer'
}

export function openBrowserView(chatId: string): void {
  panelState.view = { kind: 'browser', chatId }
}

// ── Closing ──

/** Closes what the panel shows: its view, else the pinned app. */
export function closePanelView(): void {
  const { view, hidden, pinnedFits } = panelState
  if (view) {
    if (view.kind === 'work' && view.message.plan) hidden.add(view.message.id)
    panelState.view = null
    return
  }
  panelState.pinnedPeek = false
  if (pinnedFits) setPinnedOpen(false)
}

/** Another chat begins. */
export function resetPanel(): void {
  panelState.view = null
  panelState.hidden.clear()
  panelState.pinnedPeek = false
}

// ── The pinned app ──

let reloadPinnedApp: (() => void) | undefined

/** Called when a newer version of the pinned app is opened than the pinned one. */
export function onPinnedAppUpdated(reload: () => void): void {
  reloadPinnedApp = reload
}

export function showPinnedApp(): void {
  if (panelState.view) closePanelView()
  if (panelState.pinnedFits) setPinnedOpen(true)
  else panelState.pinnedPeek = true
}

/** An app that has just been pinned moves from its document to its own place. */
export function revealPinnedApp(appId: string | null): void {
  const { view } = panelState
  if (appId && view?.kind === 'doc' && view.doc.remote?.artifact?.app_id === appId) panelState.view = null
  showPinnedApp()
}

const claimed = new Set<string>()

/** True the first time in a page's life: an app opens by itself only once. */
export function claimOnce(key: string): boolean {
  if (claimed.has(key)) return false
  claimed.add(key)
  return true
}
