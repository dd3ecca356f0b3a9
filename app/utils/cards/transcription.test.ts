/*
 * Checks the step and percentage shown while a transcription runs, the facts listed for a finished
 * one, and which file names count as video. A stub translator stands in for the catalogs, so the
 * expectations name keys instead of phrases.
 */
import { expect, test } from 'vitest'
import type { TranscriptionProgress } from '~/utils/chat/records'
import { isVideoName, transcriptionMeta, transcriptionProgress } from './transcription'

/**
 * Drops the key's prefix and appends the named values in the order they were passed: 'fragments'
 * with done 1 and total 2 reads 'fragments 1 2'.
 */
const translate = (key: string, named = {}) => [key.replace(/^cards\.transcription\.(?:steps\.)?/, ''), ...Object.values(named)].join(' ')

test.each<[Partial<TranscriptionProgress> | undefined, string, number]>([
  [undefined, 'upload: preparing', 2],
  [{ stage: 'uploading', size: 2048, uploaded: 1024 }, 'upload: uploaded 50 feed.size.kb 2', 11],
  [{ stage: 'uploading', size: 10, uploaded: 10 }, 'upload: finishing', 20],
  [{ stage: 'splitting' }, 'audioVideo: splitting', 27],
  [{ stage: 'transcribing', done: 1, total: 2 }, 'transcribe: fragments 1 2', 63.5],
  [{ stage: 'saving' }, 'save: ', 98],
])('%o is at %s', (status, shown, percent) => {
  const progress = transcriptionProgress(status as TranscriptionProgress, true, translate)
  const { label, detail } = progress.steps.find(({ state }) => state === 'active')!
  expect([`${label}: ${detail}`, progress.percent]).toEqual([shown, percent])
})

test('a finished one tells what it was', () => {
  const summary = { duration: 3725, languages: ['ru', 'xx', '?'], segments: 3, timestamps: true }
  // 3725 seconds are 1 h, 2 min and 5 s; codes without a name stay as written.
  expect(transcriptionMeta(summary, translate, 'ru')).toEqual(['1:02:05', 'русский, xx, ?', 'segments 3', 'timestamps'])
  expect(transcriptionMeta({ languages: ['ru', '?'] }, translate, 'en')).toEqual(['Russian, ?'])
  expect([isVideoName('a.TS'), isVideoName('a.ts.mp3')]).toEqual([true, false])
})
