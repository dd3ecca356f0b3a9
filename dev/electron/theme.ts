/*
 * Turns an event emitter into Electron's `nativeTheme`: setting `themeSource` stores the choice
 * before emitting `updated`, so listeners that read `shouldUseDarkColors` get the new answer.
 */
import { EventEmitter } from 'node:events'
import type * as Electron from 'electron'
import { settings } from './settings.ts'

const events = new EventEmitter()
let source: Electron.NativeTheme['themeSource'] = 'system'

/** Pages follow it through `updated`. */
export const nativeTheme = Object.defineProperties(events, {
  themeSource: {
    get: () => source,
    set(next: typeof source) {
      source = next
      events.emit('updated')
    },
  },
  shouldUseDarkColors: { get: () => source === 'system' ? settings.isDark : source === 'dark' },
}) as Electron.NativeTheme
