/*
 * Checks where a remembered window is placed, and that its state survives a trip through a real
 * file.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { placeOnScreen, readWindowState, writeWindowState } from './window-state.ts'

const screen = { x: 1920, y: 25, width: 1440, height: 875 }

// The screen begins at x = 1920. A window 900 wide at 1030 ends at 1930 and overlaps by 10, so it
// stays. At 1020 it ends at exactly 1920, which is no overlap, so it moves to the screen's corner.
test.each([
  ['on it', { x: 2000, y: 100, width: 900, height: 600 }, { x: 2000, y: 100 }],
  ['a strip of it on the screen', { x: 1030, y: 100, width: 900, height: 600 }, { x: 1030, y: 100 }],
  ['just beside it', { x: 1020, y: 100, width: 900, height: 600 }, { x: 1920, y: 25 }],
  ['on a screen that is gone', { x: -1440, y: 0, width: 1280, height: 820 }, { x: 1920, y: 25 }],
])('a window left %s', (_, bounds, place) => {
  expect(placeOnScreen(bounds, screen)).toEqual({ ...bounds, ...place })
})

test('a state comes back as it was written; a broken one is none', () => {
  const folder = mkdtempSync(join(tmpdir(), 'vesk-state-'))
  const file = join(folder, 'window-state.json')
  const state = { bounds: { x: 1, y: -2, width: 900, height: 600 }, maximized: true }
  expect(readWindowState(file)).toBeUndefined()
  writeWindowState(file, state)
  expect(readWindowState(file)).toEqual(state)
  for (const broken of ['{', 'null', '{"bounds":{"x":1,"y":2,"width":900}}', '{"bounds":{"x":"1","y":2,"width":9,"height":9}}']) {
    writeFileSync(file, broken)
    expect(readWindowState(file)).toBeUndefined()
  }
  // The folder doesn't exist, so the write fails; the test passes only if that failure is
  // swallowed.
  writeWindowState(join(folder, 'missing', 'x.json'), state)
  rmSync(folder, { recursive: true })
})
