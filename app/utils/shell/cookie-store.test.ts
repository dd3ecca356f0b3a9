/*
 * Drives the cookie store with storages in memory and a clock that the tests move by hand. Each
 * test starts with both storages empty and the time at `START`; a restart is played by replacing
 * the session storage, while the local one stays.
 */
import { beforeEach, expect, test } from 'vitest'
import { createCookieStore } from './cookie-store'

const START = Date.UTC(2026, 0, 1)
const PAST = 'Thu, 01 Jan 1970 00:00:00 GMT'

let local: Storage
let session: Storage
let time: number

beforeEach(() => {
  local = storage()
  session = storage()
  time = START
})

/**
 * A new store each time, as after a page load: what it reads must have come through the storages,
 * not from the memory of an earlier store.
 */
const open = () => createCookieStore('app:', local, session, () => time)!
const restart = () => { session = storage() }

test('only the app scheme needs it', () => {
  expect(createCookieStore('https:', local, session, () => time)).toBeUndefined()
})

test.each([
  ['max-age wins over a past expires', `a=1; max-age=60; expires=${PAST}`, 'a=1', 'a=1'],
  ['an expires to come', 'a=1; Expires=Fri, 02 Jan 2026 00:00:00 GMT; Path=/; Secure', 'a=1', 'a=1'],
  ['no end: gone with the app', 'a=1; path=/', 'a=1', ''],
  ['a value with equals signs', ' a = 1=2 ; max-age=60', 'a=1=2', 'a=1=2'],
  ['a past expires', `a=1; expires=${PAST}`, '', ''],
  ['no name', '=1; max-age=60', '', ''],
  ['no value', 'a; max-age=60', '', ''],
])('%s', (_, text, now, afterRestart) => {
  open().write(text)
  expect(open().read()).toBe(now)
  restart()
  expect(open().read()).toBe(afterRestart)
})

test('a cookie lives for its max-age and no longer', () => {
  open().write('a=1; max-age=60')
  time = START + 59_999
  expect(open().read()).toBe('a=1')
  time = START + 60_000
  expect(open().read()).toBe('')
  // Reading also writes the jar back without expired entries. An entry lives only while its end is
  // later than now, so at exactly 60 seconds it is gone.
  expect(local.getItem('vesk:cookies')).toBe('{}')
})

test.each(['a=; max-age=0', `a=; expires=${PAST}`])('"%s" removes it wherever it is', (removal) => {
  const store = open()
  store.write('a=1; max-age=60')
  // Without an end the cookie moves to the session jar. The persistent `a=1` has to go, since it
  // would win when both jars are read.
  store.write('a=2')
  expect(store.read()).toBe('a=2')
  store.write(removal)
  expect(store.read()).toBe('')
})

test('a jar that cannot be read is empty, one that cannot be written lasts as long as the page', () => {
  local.setItem('vesk:cookies', '{broken')
  local.setItem = () => { throw new Error('full') }
  const store = open()
  store.write('a=1; max-age=60')
  expect(store.read()).toBe('a=1')
  // The first store kept the refused jar in its own memory; a new one finds only the broken text.
  expect(open().read()).toBe('')
})

function storage(): Storage {
  const values = new Map<string, string>()
  return {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => { values.set(key, value) },
  } as Storage
}
