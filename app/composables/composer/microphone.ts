/** An open microphone whose sound is being recorded. */
export interface Microphone {
  /** How loud it is right now: 0 for silence, 1 for speech close by. */
  loudness: () => number
  isRecording: () => boolean
  /** Ends the recording; nothing if there is no sound in it. */
  finish: () => Promise<Blob | null>
  /** Sets the microphone free, whatever is left of the recording. */
  close: () => void
}

const SLICE = 100
/** In decibels of the loudest possible sound. */
const SILENCE = -55
const LOUD = -12

/** Fails, with the microphone free, if the browser refuses it or can't record. */
export async function openMicrophone(): Promise<Microphone> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: { echoCancellation: true, noiseSuppression: true } })
  let context: AudioContext | undefined
  function close() {
    for (const track of stream.getTracks()) track.stop()
    context?.close().catch(() => {})
    context = undefined
  }
  try {
    context = new AudioContext()
    const loudness = measure(context, stream)
    return { loudness, ...record(stream), close }
  } catch (failure) {
    close()
    throw failure
  }
}

function measure(context: AudioContext, stream: MediaStream): () => number {
  const analyser = context.createAnalyser()
  analyser.fftSize = 1024
  context.createMediaStreamSource(stream).connect(analyser)
  const samples = new Float32Array(analyser.fftSize)
  return () => {
    analyser.getFloatTimeDomainData(samples)
    const power = samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length
    const decibels = 20 * Math.log10(Math.sqrt(power) || 1e-8)
    return Math.min(1, Math.max(0, (decibels - SILENCE) / (LOUD - SILENCE)))
  }
}

function record(stream: MediaStream): Pick<Microphone, 'isRecording' | 'finish'> {
  const recorder = new MediaRecorder(stream)
  const pieces: Blob[] = []
  recorder.addEventListener('dataavailable', ({ data }) => { if (data.size) pieces.push(data) })
  const stopped = new Promise((resolve) => { recorder.addEventListener('stop', resolve) })
  recorder.start(SLICE)

  const isRecording = () => recorder.state !== 'inactive'
  async function finish() {
    // It has stopped by itself if the microphone was unplugged; what was said until then counts.
    if (isRecording()) recorder.stop()
    await stopped
    return pieces.length ? new Blob(pieces, { type: recorder.mimeType || 'audio/webm' }) : null
  }
  return { isRecording, finish }
}
