// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { type AskedRequest, answerRequests } from '~~/tests/nuxt/requests'

/**
 * Bodies of the saves that reached the service; a refused one isn't among them.
 */
let sent: AskedRequest['body'][]
let isOffline: boolean
let end = () => {}

/** A freshly loaded page, with its user and what the profile holds of the look. */
async function open({ id = 7, appearance = null as Record<string, unknown> | null, stored = {} as Record<string, unknown> } = {}) {
  // Modules keep state between tests. After this reset they have to be imported anew, which is why
  // the imports below stand inside the function and not at the top.
  vi.resetModules()
  localStorage.clear()
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, JSON.stringify(value))
  const { resetNuxt, shownToasts } = await import('~~/tests/nuxt/state')
  resetNuxt({ apiUrl: 'http://api' })
  const { useUserState } = await import('~/composables/service/useUserState')
  const user = useUserState()
  Object.assign(user.value, { id, view_mode: id === 0, appearance })
  const { appearanceRecord, acceptRemoteAppearance, syncAppearance } = await import('./appearanceSync')
  const { useLookState } = await import('./lookState')
  const { useMascotState } = await import('./mascot')
  // Stopping this scope ends the sync, as leaving the page would; `end` does it after each test,
  // or earlier where a test starts a second page.
  const scope = effectScope()
  scope.run(syncAppearance)
  end = () => scope.stop()
  await settle()
  return { user, look: useLookState(), mascot: useMascotState(), record: appearanceRecord, accept: acceptRemoteAppearance, toasts: shownToasts }
}

/**
 * Watchers and promises set each other off, so one tick isn't enough. The clock doesn't move here;
 * `pass` moves it and then settles.
 */
const settle = async () => { for (let turn = 0; turn < 8; turn++) await nextTick() }
const pass = async (milliseconds: number) => { await vi.advanceTimersByTimeAsync(milliseconds); await settle() }
const accents = () => sent.map((body) => (body as { appearance: { look: { accent: string } } }).appearance.look.accent)

beforeEach(() => {
  vi.useFakeTimers()
  sent = []
  isOffline = false
  answerRequests({
    'PATCH /profile': ({ body }: AskedRequest) => {
      // Thrown before the body is noted, so an attempt made offline leaves no trace in `sent`.
      if (isOffline) throw new Error('offline')
      sent.push(body)
      return { data: {} }
    },
  })
})

afterEach(() => {
  end()
  vi.useRealTimers()
})

test('three changes within a second are sent once, a second after the last', async () => {
  const { look, record, user } = await open()
  // Changes at 0, 300 and 600 ms, and the loop ends at 900. The next check is at 1500, 900 ms
  // after the last change, the one after it at 1700, when the second is over.
  for (const accent of ['coral', 'mint', 'iris']) {
    look.accent = accent
    await pass(300)
  }
  await pass(600)
  expect(accents()).toEqual([])
  await pass(200)
  expect(accents()).toEqual(['iris'])
  expect(user.value.appearance).toEqual(record())
  // The saved copy now stands in the user's profile, and that mustn't set off another save.
  await pass(5000)
  expect(sent).toHaveLength(1)
})

test('a change still waiting goes out when the page is closed', async () => {
  const { look } = await open()
  look.accent = 'mint'
  await settle()
  // The clock hasn't moved since the change, so only the closing page can have sent it. The 2000
  // ms below show that the waiting timer doesn't send it again.
  window.dispatchEvent(new Event('pagehide'))
  await settle()
  expect(accents()).toEqual(['mint'])
  await pass(2000)
  expect(sent).toHaveLength(1)
})

// Only something chosen is worth saving: defaults alone send nothing. An outfit alone does, and
// the look goes along with its default accent, 'sky'.
test.each([
  ['the look nobody has chosen', {}, []],
  ['a look chosen before signing in', { 'vesk:look': { v: 2, accent: 'mint' } }, ['mint']],
  ['only the outfit chosen', { 'vesk:mascot': { hat: 'crown' } }, ['sky']],
])('a profile without a look gets %s', async (_name, stored, expected) => {
  await open({ stored })
  expect(accents()).toEqual(expected)
})

test('the copy in the profile is taken over at the start, with what it holds, and not sent back', async () => {
  // This look has no `v`: its theme is kept, but the accent is expected to be 'sky' and not
  // 'coral'. Fields that are null come out empty, as {} and [].
  const { look, mascot } = await open({ appearance: { look: { theme: 'forest', accent: 'coral', appearance: null }, mascot: { hat: 'bow', face: null } } })
  expect([look.theme, look.accent, look.appearance, mascot.hat, mascot.face]).toEqual(['forest', 'sky', {}, 'bow', []])
  await pass(3000)
  expect(sent).toEqual([])
})

test('a live copy is announced with its device, taken over and not sent back', async () => {
  const { record, accept, look, mascot, toasts } = await open()
  const copy = record()
  copy.look.theme = 'sakura'
  accept({ ...copy }, 'tv')
  await pass(500)
  expect(toasts()).toMatchObject([{ id: 'appearance-sync', title: 'settings.sync.themeChanged' }])
  expect(look.theme).toBe('sakura')

  // Only the outfit differs from what is shown, so the message names the outfit.
  accept({ ...record(), mascot: { ...record().mascot, hat: 'crown' } }, 'mac')
  // A live copy isn't put on at once: after 100 ms the old hat is still there, after 500 the new
  // one is.
  await pass(100)
  expect(mascot.hat).toBe('none')
  await pass(400)
  expect([toasts().at(-1)!.title, mascot.hat]).toEqual(['settings.sync.outfitChanged', 'crown'])
  await pass(3000)
  expect(sent).toEqual([])
})

test('a change made here wins over a live copy, and over an answer to an older one', async () => {
  const { look, record, accept } = await open()
  look.accent = 'mint'
  await pass(500)
  // Arrives at 500 ms, while the change made here still waits to be sent. At 1100 ms 'mint' has
  // gone out and 'sun' has left no mark.
  accept({ ...record(), look: { ...record().look, accent: 'sun' } }, 'web')
  await pass(600)
  expect([look.accent, accents()]).toEqual(['mint', ['mint']])
})

test('what comes back of an earlier save, late, is no news from another device', async () => {
  const { look, record, accept, toasts } = await open()
  look.accent = 'mint'
  // Taken while 'mint' is the choice, to be played back once 'iris' has replaced it.
  const earlier = record()
  await pass(1000)
  look.accent = 'iris'
  await pass(1000)
  expect(accents()).toEqual(['mint', 'iris'])
  accept({ ...earlier }, 'web')
  await pass(1000)
  expect([look.accent, toasts().length]).toEqual(['iris', 0])

  // The same content under another device's name is news: it is taken over and announced, where
  // 'web' brought nothing.
  accept({ ...earlier }, 'mac')
  await pass(1000)
  expect([look.accent, toasts().length]).toEqual(['mint', 1])
})

test('the answer to an earlier save doesn\'t undo a later choice, and the service gets them in their order', async () => {
  const answers: (() => void)[] = []
  // Takes the place of the handler set before each test: each save now stays unanswered until the
  // test calls its entry in `answers`.
  answerRequests({
    'PATCH /profile': ({ body }: AskedRequest) => new Promise((resolve) => {
      sent.push(body)
      answers.push(() => resolve({}))
    }),
  })
  const { look, user, record } = await open()
  look.accent = 'mint'
  await pass(1100)
  look.accent = 'iris'
  await pass(1100)
  // 'iris' has waited its second by now, but it is held back until the first save is answered, so
  // the two can't overtake each other.
  expect(accents()).toEqual(['mint'])
  answers[0]!()
  await pass(1100)
  expect([look.accent, accents()]).toEqual(['iris', ['mint', 'iris']])
  answers[1]!()
  await pass(5000)
  expect([user.value.appearance, sent.length]).toEqual([record(), 2])
})

// The profile held 'sun' when the choice was made. If it still does at the next start, the refused
// 'mint' is shown and sent; if it holds 'iris' by then, another device has chosen since and
// nothing is sent.
test.each([
  ['goes out at the next start', 'sun', 'mint', ['mint']],
  ['gives way to what another device has chosen since', 'iris', 'iris', []],
])('a choice that the service refused %s', async (_name, inProfile, shown, expected) => {
  await open({ appearance: { look: { v: 2, accent: 'sun' } } })
  // Imported after `open`, so that it shares its state with the modules loaded there.
  const { changeLook } = await import('./lookPainting')
  isOffline = true
  await changeLook((look) => { look.accent = 'mint' })
  await pass(1500)
  end()
  isOffline = false
  // `open` clears the storage, so what the first page left is read out before and handed over. It
  // is parsed here because `open` turns each value into JSON again.
  const stored = Object.fromEntries(Object.keys(localStorage).map((key) => [key, JSON.parse(localStorage.getItem(key)!)]))
  const next = await open({ appearance: { look: { v: 2, accent: inProfile } }, stored })
  expect([next.look.accent, accents()]).toEqual([shown, expected])
})

test('without a user everything stays on this device', async () => {
  // With id 0 the profile's 'forest' isn't taken over either: the theme stays 'vesk'.
  const { look } = await open({ id: 0, appearance: { look: { theme: 'forest' } } })
  look.accent = 'mint'
  await pass(2000)
  expect([look.theme, sent]).toEqual(['vesk', []])
})
