/*
 * Serves one card through both stages of a transcription: while the part is a running tool its
 * status gives source, duration and progress, and once a result is there its summary takes
 * precedence. A clock drives the elapsed time only while the tool runs. Preview and download both
 * work on the result's file and do nothing without one.
 */
import { useIntervalFn } from '@vueuse/core'
import { downloadOrOpenDocument } from '~/composables/files/documentBytes'
import { useDocumentPreview } from '~/composables/panel/useDocumentPreview'
import { isVideoName, transcriptionMeta, transcriptionProgress } from '~/utils/cards/transcription'
import type { ToolUsingPart, TranscriptionPart } from '~/utils/chat/records'
import { formatMediaTime } from '~/utils/chat/transcription'
import { toDocumentRef, toPreviewDocument } from '~/utils/files/preview-document'

/** A recording that is being transcribed, and what came of it. */
export function useTranscriptionCard(part: () => TranscriptionPart | ToolUsingPart) {
  const { t, locale } = useI18n()
  const preview = useDocumentPreview()
  const running = computed(() => part().type === 'tool_using')
  // The casts let either kind of part be read for a field that only the other has; it is then
  // undefined, and the computed values below fall back.
  const status = computed(() => (part() as Partial<ToolUsingPart>).tool_status)
  const result = computed(() => (part() as Partial<TranscriptionPart>).transcription)
  const summary = computed(() => result.value?.summary)
  const source = computed(() => summary.value?.source || String(status.value?.source ?? ''))
  // A status duration that is missing, unreadable or 0 becomes null, so nobody sees NaN.
  const duration = computed(() => summary.value?.duration ?? (Number(status.value?.duration) || null))
  const isVideo = computed(() => isVideoName(source.value))
  const progress = computed(() => transcriptionProgress(status.value, isVideo.value, t))
  const previewTarget = computed(() => result.value?.file ? toPreviewDocument(result.value.file) : null)

  // Elapsed time counts from the setup of this card, so a card that is set up again starts from
  // zero.
  const begun = Date.now()
  const now = ref(begun)
  // A card that is finished from the start never begins to tick.
  const clock = useIntervalFn(() => { now.value = Date.now() }, 1000, { immediate: running.value })
  // Pausing leaves `now` at its last tick, which freezes the elapsed time at the end of the run.
  watch(running, (isRunning) => { if (!isRunning) clock.pause() })

  function open() {
    if (previewTarget.value) preview.open(previewTarget.value)
  }

  async function download(): Promise<void> {
    const file = result.value?.file && toDocumentRef(result.value.file)
    if (file) await downloadOrOpenDocument(file)
  }

  return {
    status, result, running, summary, source, duration, isVideo, previewTarget, open, download,
    steps: computed(() => progress.value.steps),
    percent: computed(() => progress.value.percent),
    elapsed: computed(() => formatMediaTime((now.value - begun) / 1000)),
    meta: computed(() => summary.value ? transcriptionMeta(summary.value, t, locale.value) : []),
    isOpen: computed(() => previewTarget.value !== null && preview.isOpen(previewTarget.value.url)),
  }
}
