// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import type { Work } from '~/utils/apps/work'
import type { FeedAnswer, FeedBlock, FeedPlanItem } from '~/utils/feed/records'
import type { PanelDoc } from '~/utils/panel/panel-view'
import { stepBlocksFrom } from '~/utils/panel/panel-view'
import { docPanelWidth, panelState, panelWidth, setDocWidth } from './panelState'
import * as panel from './panelViews'

const plan: FeedPlanItem[] = [{ title: 'Шаг', status: 'active' }]
const answer = (id: string, plan: FeedPlanItem[] | null = null) => ({ id, plan, blocks: [] as FeedBlock[] }) as FeedAnswer
const doc = (key: string, artifact?: object) => ({ key, name: key, doc: 'txt', size: 1, remote: { artifact } }) as PanelDoc
const shown = () => panelState.view && [panelState.view.kind, panelState.view]

// The panel's state lives at module level and outlasts a test, so each test starts by putting it
// back.
beforeEach(() => {
  localStorage.clear()
  panel.resetPanel()
  setDocWidth(null)
  // resetPanel leaves these three as they are, so they are set by hand; without room for the
  // pinned app, showing it means a peek.
  Object.assign(panelState, { pinned: null, pinnedOpen: true, pinnedFits: false })
  window.innerWidth = 1200
})

// In order: 0.42 × 1000 is 420; 0.42 × 2000 is 840, cut to 760; a chosen 300 is raised to 360; a
// chosen 900 is cut to 800 − 24 = 776.
test.each([
  [null, 1000, 420], [null, 2000, 760], [300, 2000, 360], [900, 800, 776],
])('with a chosen width of %s in a window of %i documents are %i wide', (width, window, expected) => {
  setDocWidth(width)
  expect(docPanelWidth(window)).toBe(expected)
})

test('only documents, pages and the pinned app are wide', () => {
  panelState.pinned = {} as Work
  expect(panelWidth(2000)).toBe(760)
  // An open view decides the width before the pinned app does, so the panel narrows although the
  // app is still pinned.
  panel.toggleComputerView()
  expect(panelWidth(2000)).toBe(400)
  panel.openBrowserView('x')
  expect(panelWidth(2000)).toBe(760)
})

test('the same button closes what it opened, and another run of steps takes its place', () => {
  const reply = answer('1')
  panel.toggleWorkView(reply, 'steps', 'a')
  // The group differs from 'a', so this replaces the view instead of closing it. A view without a
  // group then counts as open for whichever group is asked about, here 'b'.
  panel.toggleWorkView(reply)
  expect([panel.isWorkViewOpen('1', 'steps', 'b'), panel.isWorkViewOpen('1', 'plan')]).toEqual([true, false])
  panel.toggleWorkView(reply)
  expect(panelState.view).toBeNull()
})

test('a plan opens by itself until the user closes it or looks at a document', () => {
  const reply = answer('1', plan)
  panel.toggleWorkView(answer('0'))
  // Following marks the steps view as auto, which is what lets the plan of the same reply replace
  // it on the next line.
  panel.followWorkMessage(reply)
  panel.autoOpenPlan(reply)
  expect(panel.isWorkViewOpen('1', 'plan')).toBe(true)
  // Closing a view whose reply has a plan puts the reply's id in the hidden set, and that stops
  // the second attempt.
  panel.closePanelView()
  panel.autoOpenPlan(reply)
  expect(shown()).toBeNull()

  // Clears the hidden set, so that from here the window width alone decides: 759 is one short of
  // the limit, 760 reaches it.
  panel.resetPanel()
  window.innerWidth = 759
  panel.autoOpenPlan(reply)
  expect(shown()).toBeNull()
  window.innerWidth = 760
  panel.openDocView(doc('a'))
  panel.autoOpenPlan(reply)
  expect(panel.isDocViewOpen('a')).toBe(true)
})

test('documents of the pinned app show the app, brought up to date', () => {
  const reload = vi.fn()
  panel.onPinnedAppUpdated(reload)
  panelState.pinned = { app_id: 'p', file: { artifact: { path: 'a', version: 2 } } } as Work
  // Version 2 is no newer than the pinned 2, so the app is shown without a reload; version 3 below
  // calls it once.
  panel.toggleDocView(doc('a', { app_id: 'p', version: 2 }))
  expect([shown(), panelState.pinnedPeek, reload.mock.calls.length]).toEqual([null, true, 0])
  panel.toggleDocView(doc('a', { app_id: 'p', version: 3 }))
  expect(reload).toHaveBeenCalledOnce()
  // No app_id, so this opens as an ordinary document even while an app is pinned.
  panel.toggleDocView(doc('b', { version: 1 }))
  expect(panel.docViewVersion('b')).toBe(1)
})

test('closing the pinned app is remembered only where it fits', () => {
  panel.showPinnedApp()
  // Without room beside the chat, closing ends the peek and stores nothing, hence the null.
  panel.closePanelView()
  expect([panelState.pinnedPeek, panelState.pinnedOpen, localStorage.getItem('vesk:pinned-open')]).toEqual([false, true, null])
  panelState.pinnedFits = true
  panel.closePanelView()
  expect([panelState.pinnedOpen, localStorage.getItem('vesk:pinned-open')]).toEqual([false, '0'])
})

test('a run of steps reaches over files up to the next text', () => {
  const blocks = ['thinking', 'tool', 'file', 'tool', 'text', 'tool'].map((kind, at) => ({ id: `${at}`, kind }) as FeedBlock)
  const ids = (from?: string) => stepBlocksFrom({ blocks }, from).map(({ id }) => id).join('')
  // From '0' the run skips the file at 2 and stops at the text at 4. No id, or one that isn't
  // found, gives the steps of the whole reply.
  expect([ids('0'), ids('3'), ids(), ids('?')]).toEqual(['013', '3', '0135', '0135'])
})
