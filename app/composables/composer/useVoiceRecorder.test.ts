// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useVoiceRecorder } from '~/composables/composer/useVoiceRecorder'
import { mountComposable, unmount } from '~~/tests/nuxt/mount'

/**
 * One microphone for all tests: `isLive` is set when access is granted and cleared by `stop`, so
 * false at the end means it was released.
 */
const track = { isLive: false, stop() { this.isLive = false } }
let loudness = 0
/** The browser answers when the test says so. */
let allow: () => void
/**
 * Like `allow`, it is set anew by each `getUserMedia` call and settles the latest one.
 */
let refuse: (reason: Error) => void

class FakeContext {
  createAnalyser = () => ({ getFloatTimeDomainData: (samples: Float32Array) => samples.fill(loudness) })
  createMediaStreamSource = () => ({ connect() {} })
  close = async () => {}
}

class FakeRecorder extends EventTarget {
  /**
   * Lets a test end the recorder from outside, past the composable.
   */
  static latest: FakeRecorder
  state = 'inactive'
  mimeType = ''
  start() {
    this.state = 'recording'
    FakeRecorder.latest = this
  }
  /** As browsers do: the last piece and the end are told later. */
  stop() {
    this.state = 'inactive'
    // These 20 ms pass on the fake clock, so no recording is complete until a test advances it.
    setTimeout(() => {
      this.dispatchEvent(Object.assign(new Event('dataavailable'), { data: new Blob(['голос']) }))
      this.dispatchEvent(new Event('stop'))
    }, 20)
  }
}

function refusing(message: string) {
  return class { constructor() { throw new Error(message) } }
}

beforeEach(() => {
  // Frames and `performance` share the clock of the timeouts, so advancing it moves levels and
  // durations together.
  vi.useFakeTimers({ toFake: ['setTimeout', 'performance', 'requestAnimationFrame', 'cancelAnimationFrame'] })
  vi.stubGlobal('AudioContext', FakeContext)
  vi.stubGlobal('MediaRecorder', FakeRecorder)
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: () => new Promise((resolve, reject) => {
    allow = () => {
      track.isLive = true
      resolve({ getTracks: () => [track] })
    }
    refuse = reject
  }) } })
  loudness = 0
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

async function record() {
  const recorder = mountComposable(useVoiceRecorder)
  // Not awaited yet: `start` waits for the microphone, and `allow` exists only once it has been
  // asked for.
  const started = recorder.start()
  allow()
  await started
  return recorder
}

test('a recording tells its length, what was loud in it, and sets the microphone free', async () => {
  const recorder = await record()
  await vi.advanceTimersByTimeAsync(700)
  expect([recorder.recording.value, recorder.heard.value, recorder.levels.every((level) => level === 0)]).toEqual([true, false, true])
  loudness = 0.25
  await vi.advanceTimersByTimeAsync(700)
  expect([recorder.heard.value, recorder.level.value > 0.9]).toEqual([true, true])

  // The clock has to move while both calls wait, or the recorder would never tell its end. The
  // first call gets the recording, the second null.
  const [recording, second] = await Promise.all([recorder.stop(), recorder.stop(), vi.advanceTimersByTimeAsync(500)])
  // 700 ms of silence and 700 ms of sound make 1.4 seconds.
  expect(recording).toMatchObject({ duration: expect.closeTo(1.4, 1), levels: { length: 19 } })
  expect([await recording!.blob.text(), recording!.blob.type, second]).toEqual(['голос', 'audio/webm', null])
  expect([track.isLive, recorder.recording.value, recorder.level.value, await recorder.stop()]).toEqual([false, false, 0, null])
})

test('what was said before the microphone was unplugged is kept', async () => {
  const recorder = await record()
  await vi.advanceTimersByTimeAsync(1000)
  // The recorder ends by itself after one second. The five seconds that follow don't count towards
  // the duration, and a late `stop` still gets the recording.
  FakeRecorder.latest.stop()
  await vi.advanceTimersByTimeAsync(5000)
  expect(await recorder.stop()).toMatchObject({ duration: expect.closeTo(1, 1) })
})

test.each([
  ['the screen closes', unmount],
  ['it is cancelled', (recorder: ReturnType<typeof useVoiceRecorder>) => recorder.cancel()],
])('when %s, the microphone is free, whatever the browser still owes', async (_, end) => {
  // Ended before the browser answers: access that is granted afterwards must be given back at
  // once.
  const asking = mountComposable(useVoiceRecorder)
  const started = asking.start()
  end(asking)
  allow()
  await started
  expect([track.isLive, asking.recording.value]).toEqual([false, false])

  const refused = mountComposable(useVoiceRecorder)
  const waiting = refused.start()
  end(refused)
  refuse(new Error('denied'))
  // Would throw if a refusal that comes after the end still reached the caller.
  await waiting

  const recording = await record()
  end(recording)
  // No time is advanced here, so the microphone must be free right away, without waiting for the
  // recorder's last events.
  expect([track.isLive, recording.recording.value]).toEqual([false, false])

  const ending = await record()
  // Ended between the call of `stop` and the recorder's last events: the promise must still
  // settle, with null.
  const stopped = ending.stop()
  end(ending)
  await vi.advanceTimersByTimeAsync(100)
  expect([track.isLive, await stopped]).toEqual([false, null])
})

test.each([
  ['the user', () => refuse(new Error('refused'))],
  ['the recorder', () => { vi.stubGlobal('MediaRecorder', refusing('refused')); allow() }],
  ['the audio context', () => { vi.stubGlobal('AudioContext', refusing('refused')); allow() }],
])('if %s refuses, the caller hears it and the microphone is free', async (_, answer) => {
  const recorder = mountComposable(useVoiceRecorder)
  const started = recorder.start()
  // Runs after `start`, as `refuse` and `allow` come from its request. In the last two cases
  // access is granted before a constructor throws, so a live microphone has to be released.
  answer()
  await expect(started).rejects.toThrow('refused')
  expect([track.isLive, recorder.recording.value]).toEqual([false, false])
})
