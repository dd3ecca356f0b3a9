// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { useChatComputer } from '~/composables/panel/useChatComputer'
import { mountComposable } from '~~/tests/nuxt/mount'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

const STATE = 'GET https://chat.example/chats/a/computer'

beforeEach(() => {
  // The pause between looks is reckoned from Date.now(), so the clock has to be faked together
  // with the timers.
  vi.useFakeTimers({ now: 1_000_000 })
  resetNuxt({ chatUrl: 'https://chat.example' })
})
afterEach(() => { vi.useRealTimers() })

const pass = async (milliseconds: number) => { await vi.advanceTimersByTimeAsync(milliseconds); await nextTick() }

test("a chat's computer is looked at when something may have changed, and forgotten with its chat", async () => {
  const asked = answerRequests({ [STATE]: { location: 'host', running: true, jobs: 1 } })
  const chat = reactive({ id: 'a', isCloud: true, isStreaming: true, activity: 0 })
  const computer = mountComposable(() => useChatComputer(() => chat.id, () => chat.isCloud, () => chat.isStreaming, () => chat.activity))
  await pass(0)
  expect([computer.visible.value, asked.length]).toEqual([true, 1])

  // Many steps within two seconds are one look.
  for (let step = 1; step <= 3; step++) {
    // The first step sets a timer for 2000 ms after the look at mounting; the later ones find it
    // pending and add none. After 3 × 600 = 1800 ms nothing has been asked, and 200 ms more bring
    // the second look.
    chat.activity = step
    await pass(600)
  }
  expect(asked).toHaveLength(1)
  await pass(200)
  expect(asked).toHaveLength(2)
  chat.isStreaming = false
  await pass(0)
  expect(asked).toHaveLength(3)

  computer.open.value = true
  // Opening asks at once and the poll asks again at 15 seconds, which makes five.
  await pass(15_000)
  expect(asked).toHaveLength(5)
  // This sixth request is under way when the chat stops being a cloud chat, so its answer must be
  // dropped. The closed view also ends the poll, so a minute adds no request.
  const late = computer.refresh()
  chat.isCloud = false
  await late
  await pass(60_000)
  expect([computer.state.value, computer.open.value, asked.length]).toEqual([null, false, 6])
})

test('a file of the computer is fetched with the token of its user', () => {
  // Building the address needs neither a cloud chat nor a request.
  const computer = mountComposable(() => useChatComputer(() => 'a', () => false, () => false, () => 0))
  expect(computer.fileDocument({ path: 'чеки/а&б.txt', type: 'file', size: 3 })).toEqual({
    url: `https://chat.example/chats/a/computer/file?path=${encodeURIComponent('чеки/а&б.txt')}`, name: 'а&б.txt', mime_type: '', size: 3, auth: 'chat',
  })
})
