// @vitest-environment happy-dom
import { strFromU8, unzipSync } from 'fflate'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cancelDownload, downloadJobs, removeDownload } from '~/composables/files/downloadJobs'
import { startDownload } from '~/composables/files/startDownload'
import { setDownloadHandler } from '~/utils/files/download-blob'
import type { DownloadItem } from '~/utils/files/download-items'
import { resetNuxt } from '~~/tests/nuxt/state'

type Answer = (signal: AbortSignal) => Promise<Response> | Response

const saved: [name: string, blob: Blob][] = []
const item = (name: string, from: DownloadItem['from'] = { url: `/${name}` }): DownloadItem => ({ key: name, kind: 'file', name, from })
/**
 * Never answers; it only rejects once its signal is aborted, so a stall or a cancel is what ends
 * it.
 */
const pending = (signal: AbortSignal) => new Promise<Response>((_, reject) => { signal.addEventListener('abort', () => reject(signal.reason)) })

/** Answers by address, and tells what was asked. */
function answerFiles(answers: Record<string, Answer>) {
  const asked: string[] = []
  vi.stubGlobal('fetch', async (url: string, { signal }: RequestInit) => {
    asked.push(url)
    // An address without an answer gets a 404, which counts as a refusal and is therefore not
    // tried again.
    return (answers[url] ?? (() => new Response(null, { status: 404 })))(signal!)
  })
  return asked
}

/** What the browser asks before the page goes. */
function mayLeave(): boolean {
  // False means that a listener called `preventDefault`, which happens while a job is running,
  // packing or ready.
  return window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
}

function setHidden(hidden: boolean) {
  // The getter has to change before the event goes out, because the listeners read
  // `document.hidden` when they are called.
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(hidden)
  document.dispatchEvent(new Event('visibilitychange'))
}

beforeEach(() => {
  // Months count from 0, so this is 9 January, 12:05, the moment that the archive's name is
  // expected to carry.
  vi.useFakeTimers({ now: new Date(2026, 0, 9, 12, 5) })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  resetNuxt({ apiUrl: 'https://api.example' })
  saved.length = 0
  setDownloadHandler((blob, name) => { saved.push([name, blob]) })
  // The list belongs to the module and would otherwise carry jobs from one test into the next.
  downloadJobs.value = []
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('a text is saved as it is, and asks nobody', async () => {
  const asked = answerFiles({})
  const job = startDownload([item('заметки.md', { text: 'Привет' })])
  expect(mayLeave()).toBe(false)
  await vi.waitFor(() => expect(job.status).toBe('saved'))
  expect([saved.map(([name, blob]) => [name, blob.type]), await saved[0]![1].text(), asked]).toEqual([[['заметки.md', 'text/plain;charset=utf-8']], 'Привет', []])
  expect(mayLeave()).toBe(true)
})

test('several files come three at a time into one archive; one that is refused is named', async () => {
  let running = 0
  let most = 0
  const slow = (text: string) => async () => {
    // Counted up before the wait and down after it, so `most` keeps the highest number of requests
    // open at once.
    most = Math.max(most, ++running)
    await new Promise((resolve) => { setTimeout(resolve, 100) })
    running--
    return new Response(text)
  }
  const names = ['a.txt', 'b.txt', 'c.txt', 'd.txt', '../a.txt']
  // `/c.txt` is refused outright. `/gone` has no answer here, so `lost.txt` must arrive by its id
  // from the second address.
  const asked = answerFiles({ ...Object.fromEntries(names.map((name) => [`/${name}`, slow(name)])), '/c.txt': () => new Response(null, { status: 500 }), 'https://api.example/file/7': slow('вторая дорога') })
  const job = startDownload([...names.map((name) => item(name)), item('lost.txt', { url: '/gone', id: 7 })])
  // The refusal of c lets d start at once beside a and b; the last two follow at 100 ms and end at
  // 200 ms. Packing waits another 30 ms, so a second is ample.
  await vi.advanceTimersByTimeAsync(1000)
  await vi.waitFor(() => expect(job.status).toBe('saved'))
  const [name, archive] = saved[0]!
  const files = unzipSync(new Uint8Array(await archive.arrayBuffer()))
  expect([name, most, job.failed, asked.filter((url) => url === '/c.txt').length]).toEqual(['vesk-2026-01-09-1205.zip', 3, ['c.txt'], 1])
  expect(Object.entries(files).map(([entry, bytes]) => [entry, strFromU8(bytes)])).toEqual([
    ['a.txt', 'a.txt'], ['b.txt', 'b.txt'], ['d.txt', 'd.txt'], ['.._a.txt', '../a.txt'], ['lost.txt', 'вторая дорога'],
  ])
})

test('a transfer that stands still is tried again, but never while nobody looks', async () => {
  const asked = answerFiles({ '/a.txt': pending })
  const job = startDownload([item('a.txt')])
  setHidden(true)
  // Hiding the page clears the stall timer that the start had set, so even 100 seconds bring no
  // second request.
  await vi.advanceTimersByTimeAsync(100_000)
  expect(asked).toHaveLength(1)
  setHidden(false)
  // From here the first try stalls at 30 s and the second would at 60 s, so at 59 s two requests
  // have been made.
  await vi.advanceTimersByTimeAsync(59_000)
  expect([asked.length, job.status]).toEqual([2, 'running'])
  // This reaches 90 s: the third try began at 60 s, has stalled as well, and was the last one
  // allowed.
  await vi.advanceTimersByTimeAsync(31_000)
  expect([asked.length, job.status, job.failed]).toEqual([3, 'failed', ['a.txt']])
})

test('a cancelled download leaves nothing behind', async () => {
  answerFiles({ '/a.txt': pending, '/b.txt': () => new Response('b') })
  const job = startDownload([item('a.txt'), item('b.txt')])
  // By now b has arrived while a still hangs, so the cancel meets a job that is half done.
  await vi.advanceTimersByTimeAsync(10)
  cancelDownload(job)
  await vi.advanceTimersByTimeAsync(1000)
  expect([downloadJobs.value, saved, job.status, mayLeave()]).toEqual([[], [], 'cancelled', true])
})

test('on a phone the file waits until the user hands it on', async () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  // Together with the touch-only media query this makes `deliver` keep the blob instead of saving
  // it.
  Object.assign(navigator, { canShare: () => true })
  const job = startDownload([item('a.txt', { text: 'a' })])
  await vi.waitFor(() => expect(job.status).toBe('ready'))
  // A ready file still holds the page back, as it exists only in memory; removing the job lets the
  // page go.
  expect([saved, mayLeave()]).toEqual([[], false])
  removeDownload(job)
  expect(mayLeave()).toBe(true)
})
