import { readStored, store } from '~/composables/kit/browserStorage'
import type { Work } from '~/utils/apps/work'
import type { PanelView } from '~/utils/panel/panel-view'

const DOC_WIDTH_KEY = 'vesk:doc-width'
const PINNED_OPEN_KEY = 'vesk:pinned-open'

export interface PanelState {
  /** Replaced whole. Without one the pinned app may show. */
  view: PanelView | null
  /** Replies whose plan the user closed. */
  hidden: Set<string>
  /** What the user made wide views; none means the default. */
  docWidth: number | null
  pinned: Work | null
  /** The user keeps the pinned app open beside the chat. */
  pinnedOpen: boolean
  /** The pinned app covers the chat for the moment. */
  pinnedPeek: boolean
  /** There is room for the pinned app beside the chat. */
  pinnedFits: boolean
}

/** The one panel beside the chat of the next design. */
export const panelState: PanelState = shallowReactive({
  view: null,
  hidden: shallowReactive(new Set<string>()),
  docWidth: storedWidth(),
  pinned: null,
  pinnedOpen: readStored(PINNED_OPEN_KEY) !== 0,
  pinnedPeek: false,
  pinnedFits: false,
})

/** Null goes back to the default. */
export function setDocWidth(width: number | null): void {
  panelState.docWidth = width
  store(DOC_WIDTH_KEY, width === null ? null : Math.round(width))
}

export function setPinnedOpen(isOpen: boolean): void {
  panelState.pinnedOpen = isOpen
  store(PINNED_OPEN_KEY, isOpen ? 1 : 0)
}

/** Documents and pages take more room than the other views. */
export function isPanelWide(): boolean {
  const { view, pinned } = panelState
  return view ? view.kind === 'doc' || view.kind === 'browser' : pinned !== null
}

export function panelWidth(windowWidth: number): number {
  return isPanelWide() ? docPanelWidth(windowWidth) : 400
}

export function docPanelWidth(windowWidth: number): number {
  const wanted = panelState.docWidth ?? Math.min(760, Math.max(420, 0.42 * windowWidth))
  return Math.min(Math.max(360, wanted), windowWidth - 24)
}

function storedWidth(): number | null {
  const width = Number(readStored(DOC_WIDTH_KEY))
  return width > 0 ? width : null
}
