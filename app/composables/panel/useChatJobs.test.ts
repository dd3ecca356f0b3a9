// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { type ChatJob, useChatJobs } from '~/composables/panel/useChatJobs'
import { mountComposable } from '~~/tests/nuxt/mount'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

const LIST = 'GET https://chat.example/chats/a/jobs'
const STOP = 'POST https://chat.example/chats/a/jobs/1/stop'

let chat = ref<string | null>('a')
/**
 * The object handed to answerRequests; tests write to it after opening to change what later
 * requests get.
 */
let answers: Record<string, unknown>

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) })
  resetNuxt({ chatUrl: 'https://chat.example/' })
  chat = ref('a')
})
afterEach(() => { vi.useRealTimers() })

/**
 * Without `secondsAgo` the job has no end time. The 10,000 bytes of output matter to the tail
 * test, where 10,000 − 8192 gives since=1808.
 */
const job = (id: string, state: ChatJob['state'], secondsAgo?: number): ChatJob => ({
  id, state, command: 'make', cwd: '.', exitCode: null, startedAt: '', outputBytes: 10_000, ports: [],
  endedAt: secondsAgo === undefined ? null : new Date(Date.now() - secondsAgo * 1000).toISOString(),
})

async function open(jobs: ChatJob[], online = true) {
  answers = { [LIST]: { jobs, online } }
  const asked = answerRequests(answers)
  // Streaming and the job count never change here, so requests come from mounting, polling and the
  // calls a test makes itself.
  const state = mountComposable(() => useChatJobs(() => chat.value, () => false, () => 0))
  await pass(0)
  return { ...state, asked, ids: () => state.jobs.value.map(({ id }) => id) }
}

const pass = async (milliseconds: number) => { await vi.advanceTimersByTimeAsync(milliseconds); await nextTick() }

test('an ended job leaves the list after a minute, without another request', async () => {
  // 'old' ended over a minute ago and 'lost' has no end time, so both are left out; 'away' counts
  // as live. The list comes back reversed, so 'done' stands first.
  const { ids, asked } = await open([job('old', 'exited', 61), job('lost', 'exited'), job('away', 'unknown'), job('done', 'exited', 59)])
  expect(ids()).toEqual(['done', 'away'])
  // 'done' has one second left and the timer adds 50 ms, so it is gone after 1050 ms. With nothing
  // running and the computer online, no poll asks.
  await pass(1100)
  expect([ids(), asked.length]).toEqual([['away'], 1])
  await pass(60_000)
  expect([ids(), asked.length]).toEqual([['away'], 1])
})

test('the list is asked for again while a job runs or the computer is away, and the page is seen', async () => {
  const { asked, ids } = await open([job('1', 'running')])
  await pass(10_000)
  expect(asked).toHaveLength(2)
  // The interval goes on in a hidden page, but its ticks send nothing.
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  await pass(20_000)
  expect(asked).toHaveLength(2)
  visibility.mockRestore()

  // The next tick learns that the computer is away, and that alone keeps the polling going
  // although no job is listed.
  answers[LIST] = { jobs: [], online: false }
  await pass(20_000)
  expect([asked.length, ids()]).toEqual([4, []])
  // An answer without `online` counts as connected, so one more request ends the polling.
  answers[LIST] = { jobs: [] }
  await pass(60_000)
  expect(asked).toHaveLength(5)
})

test('stopping asks once and waits until the job is gone', async () => {
  const { stop, stopping, asked, jobs } = await open([job('1', 'running')])
  answers[STOP] = {}
  // The first call sets its flag before it awaits anything, so the second returns at once and a
  // single POST is sent.
  const stopped = Promise.all([stop(jobs.value[0]!), stop(jobs.value[0]!)])
  // The look at 500 ms still finds the job running; the one at 1000 ms finds it killed.
  await pass(700)
  expect(stopping.value['1']).toBe(true)
  answers[LIST] = { jobs: [job('1', 'killed', 0)] }
  await pass(500)
  await stopped
  expect([asked.filter((request) => request === STOP).length, stopping.value['1'], jobs.value[0]?.state]).toEqual([1, undefined, 'killed'])
})

test('the end of the output shows, and nothing of it in another chat', async () => {
  const { loadTail, tails, ids, jobs } = await open([job('1', 'running')])
  answers['GET https://chat.example/chats/a/jobs/1/output?since=1808'] = { output: 'готово', job: job('1', 'exited', 0) }
  await loadTail(jobs.value[0]!)
  expect([tails.value['1'], jobs.value[0]?.state]).toEqual(['готово', 'exited'])

  // The chat changes while the output is on its way, so the answer must not fill the emptied
  // tails.
  const late = loadTail(jobs.value[0]!)
  chat.value = 'b'
  await pass(0)
  await late
  expect([tails.value, ids()]).toEqual([{}, []])
})
