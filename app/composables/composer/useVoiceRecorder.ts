import { type Microphone, openMicrophone } from '~/composables/composer/microphone'
import type { ComposerVoice } from '~/utils/composer/payload'

const SAMPLE_EVERY = 70
const RISE = 0.5
const FALL = 0.12
/** Louder than a quiet room. */
const SPEECH = 0.35

/** Records a voice message and shows how loud it is. The microphone is free again once its owner is gone, even if the browser gives it only then. */
export function useVoiceRecorder() {
  const recording = ref(false)
  const level = ref(0)
  const elapsed = ref(0)
  const heard = ref(false)
  /** Drawn frame by frame, so nothing watches it. */
  const levels: number[] = []

  let microphone: Microphone | undefined
  /** Counts starts and ends: what was waited for may no longer be wanted. */
  let turn = 0
  let frame = 0
  let startedAt = 0
  let sampledAt = 0

  /** Fails if the microphone can't be had. Cancelled meanwhile, it ends quietly. */
  async function start(): Promise<void> {
    cancel()
    const mine = turn
    let opened: Microphone
    try {
      opened = await openMicrophone()
    } catch (failure) {
      if (mine === turn) throw failure
      return
    }
    if (mine !== turn) return opened.close()

    microphone = opened
    levels.length = 0
    elapsed.value = 0
    heard.value = false
    startedAt = sampledAt = performance.now()
    recording.value = true
    frame = requestAnimationFrame(meter)
  }

  function meter(time: number) {
    if (!microphone?.isRecording()) return
    const loudness = microphone.loudness()
    level.value += (loudness - level.value) * (loudness > level.value ? RISE : FALL)
    if (level.value > SPEECH) heard.value = true
    for (; time - sampledAt >= SAMPLE_EVERY; sampledAt += SAMPLE_EVERY) levels.push(level.value)
    elapsed.value = (time - startedAt) / 1000
    frame = requestAnimationFrame(meter)
  }

  /** How much of the time to the next sample has passed, from 0 to 1. */
  function phase(): number {
    return Math.min(1, (performance.now() - sampledAt) / SAMPLE_EVERY)
  }

  /** Nothing if nothing is being recorded, or if it's cancelled meanwhile. */
  async function stop(): Promise<ComposerVoice | null> {
    if (!microphone || !recording.value) return null
    const mine = turn
    recording.value = false
    cancelAnimationFrame(frame)
    const blob = await microphone.finish()
    if (mine !== turn) return null
    cancel()
    return blob && { blob, url: URL.createObjectURL(blob), duration: elapsed.value, levels: [...levels] }
  }

  function cancel(): void {
    turn++
    cancelAnimationFrame(frame)
    microphone?.close()
    microphone = undefined
    recording.value = false
    level.value = 0
  }
  onScopeDispose(cancel)

  return { recording, level, elapsed, heard, levels, phase, start, stop, cancel }
}
