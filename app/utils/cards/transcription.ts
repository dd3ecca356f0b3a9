/*
 * Turns the raw status of a transcription into four steps, one of them active, and an overall
 * percentage. The reported stage selects the active step, and that step selects both the detail
 * text and the percentage; the numbers in the status only refine them. A finished transcription
 * becomes a short list of facts instead.
 */
import type { TranscriptionProgress, TranscriptionSummary } from '~/utils/chat/records'
import { formatMediaTime, TRANSCRIPTION_LANGUAGES } from '~/utils/chat/transcription'
import { fileSizeText } from '~/utils/files/file-size'
import type { Translate } from '~/utils/kit/translate'

export type TranscriptionStepKey = 'upload' | 'audio' | 'transcribe' | 'save'

export interface TranscriptionStep { key: TranscriptionStepKey; label: string; detail: string; state: 'done' | 'active' | 'pending' }

const STEPS: TranscriptionStepKey[] = ['upload', 'audio', 'transcribe', 'save']

const STEP_OF_STAGE = new Map(Object.entries({
  preparing: 'upload', uploading: 'upload', queued: 'audio', extracting: 'audio', splitting: 'audio', transcribing: 'transcribe', saving: 'save',
} satisfies Record<string, TranscriptionStepKey>))

/** How far the recording is, step by step and altogether. */
export function transcriptionProgress(status: TranscriptionProgress | undefined, isVideo: boolean, translate: Translate): { steps: TranscriptionStep[]; percent: number } {
  const say: Translate = (key, named) => translate(`cards.transcription.steps.${key}`, named)
  const stage = status?.stage ?? 'preparing'
  // A stage that the map doesn't hold counts as the upload step.
  const current = STEP_OF_STAGE.get(stage) ?? 'upload'
  // Missing or non-numeric values become 0, which the code below reads as not known, so it never
  // divides by zero.
  const [size, uploaded, done, total] = [status?.size, status?.uploaded, status?.done, status?.total].map((value) => Number(value) || 0) as [number, number, number, number]
  // Rounding makes 199 of 200 bytes 100 already, so 'finishing' can show shortly before the last
  // byte.
  const uploadPercent = size ? Math.min(100, Math.round(uploaded / size * 100)) : 0

  const details = {
    upload: () => {
      if (stage !== 'uploading' || !size) return say('preparing')
      return uploadPercent === 100 ? say('finishing') : say('uploaded', { percent: uploadPercent, size: fileSizeText(size, translate) })
    },
    audio: () => say(stage === 'queued' || stage === 'splitting' ? stage : 'extracting'),
    transcribe: () => total ? say('fragments', { done, total }) : '',
    save: () => '',
  }
  // The ranges follow one another: upload runs from 2 to 20, audio stands at 22 or 27,
  // transcribing goes from 30 to 97 while done stays within total, and saving is 98. One fragment
  // of two gives 30 + 33.5 = 63.5.
  const percents = {
    upload: 2 + 0.18 * uploadPercent,
    audio: stage === 'splitting' ? 27 : 22,
    transcribe: total ? 30 + 67 * done / total : 30,
    save: 98,
  }
  return {
    percent: percents[current],
    steps: STEPS.map((key, index) => {
      const behind = STEPS.indexOf(current) - index
      const state = behind > 0 ? 'done' : behind === 0 ? 'active' : 'pending'
      return { key, label: say(key === 'audio' && isVideo ? 'audioVideo' : key), detail: state === 'active' ? details[key]() : '', state }
    }),
  }
}

/** What is known of a finished transcription, in a few words each. */
export function transcriptionMeta({ duration, languages = [], segments, timestamps }: TranscriptionSummary, translate: Translate, language: string): string[] {
  return [
    duration ? formatMediaTime(duration) : '',
    languages.map((code) => languageName(code, language)).join(', '),
    segments ? translate('cards.transcription.segments', { n: segments }, segments) : '',
    timestamps ? translate('cards.transcription.timestamps') : '',
  ].filter(Boolean)
}

/**
 * Intl throws on a malformed code such as '?' and hands back a well-formed one it has no name for,
 * such as 'xx'; either way the code itself shows.
 */
function languageName(code: string, language: string): string {
  if (language !== 'en') return TRANSCRIPTION_LANGUAGES[code] ?? code
  try {
    return new Intl.DisplayNames('en', { type: 'language' }).of(code) ?? code
  } catch {
    // No language has such a code.
    return code
  }
}

export function isVideoName(name: string): boolean {
  // Only the last extension counts, in upper or lower case: 'a.TS' is a video, 'a.ts.mp3' isn't.
  return /\.(?:mp4|mov|mkv|avi|webm|m4v|wmv|3gp|mpe?g|ts)$/i.test(name)
}
