/*
 * Makes the card of a transcribe_media result and holds the small helpers around it.
 * transcriptionPartFromResult picks the tool's results and hands them to finished or failed,
 * depending on the output's type. The other functions check progress data, recognise a running
 * transcription and format times; none of them keeps state.
 */
import { fileUrl, numericId } from '~/utils/chat/files'
import type { MessagePart, ToolOutput, TranscriptionPart, TranscriptionProgress } from '~/utils/chat/records'

export const TRANSCRIPTION_LANGUAGES: Record<string, string> = {
  ru: 'русский', en: 'английский', uk: 'украинский', be: 'белорусский', kk: 'казахский', de: 'немецкий',
  fr: 'французский', es: 'испанский', it: 'итальянский', zh: 'китайский', tr: 'турецкий',
}

/** Quick prompts under a finished transcription. */
export const TRANSCRIPT_ACTIONS = [
  { label: 'Кратко', icon: 'i-lucide-list', text: 'Перескажи кратко, о чём эта запись: главные темы и выводы.' },
  { label: 'По ролям', icon: 'i-lucide-users', text: 'Перепиши расшифровку диалогом по ролям: кто что говорит.' },
  { label: 'В Word', icon: 'i-lucide-file-text', text: 'Сделай из расшифровки аккуратный документ Word с таймкодами.' },
]

export function transcriptionPartFromResult(toolName: string, output: ToolOutput | null | undefined, toolId?: string, input?: Record<string, unknown> | null): TranscriptionPart | null {
  if (toolName !== 'transcribe_media' || !output) return null
  // Whatever isn't of type content counts as failed, so a failure gets a card with its message too
  // and not a plain tool step.
  return { type: 'transcription', transcription: output.type === 'content' ? finished(output) : failed(output, input), ...(toolId && { tool_id: toolId }) }
}

export function asTranscriptionProgress(progress: unknown): TranscriptionProgress | undefined {
  // The cast checks nothing. Only kind and stage are tested below, so the other fields may still
  // be missing or malformed.
  const record = progress as TranscriptionProgress | null | undefined
  return record?.kind === 'transcription' && typeof record.stage === 'string' ? record : undefined
}

export function isTranscribeToolUsing(part: MessagePart): boolean {
  // tool_using holds the display name. This works because transcribe_media has no entry in the
  // display names; with one, the comparison would stop matching.
  return part.type === 'tool_using' && part.tool_using === 'transcribe_media'
}

/** 65 → 1:05, 3725 → 1:02:05. */
export function formatMediaTime(seconds: number): string {
  // NaN, infinite and negative values become 0, and fractions are dropped: 65.9 counts as 65.
  const whole = Math.max(0, Math.floor(Number.isFinite(seconds) ? seconds : 0))
  const hours = Math.floor(whole / 3600)
  // For 3725 the division gives 62 whole minutes, and the remainder leaves 2 beside the 1 hour.
  // Minutes are padded only when hours stand before them.
  const minutes = Math.floor(whole / 60) % 60
  const tail = String(whole % 60).padStart(2, '0')
  return hours ? `${hours}:${String(minutes).padStart(2, '0')}:${tail}` : `${minutes}:${tail}`
}

function finished(output: ToolOutput): TranscriptionPart['transcription'] {
  const file = output.content?.find(({ type }) => type === 'file')?.file
  if (!file) return { state: 'done' }
  const url = fileUrl(file)
  // An empty name or type gets the default as well as a missing one.
  return {
    state: 'done',
    file: { id: numericId(file.id), name: file.name || 'расшифровка.md', size: file.size ?? 0, mime_type: file.mime_type || 'text/markdown', ...(url && { url }) },
    ...(file.transcript && { summary: file.transcript }),
  }
}

function failed(output: ToolOutput, input?: Record<string, unknown> | null): TranscriptionPart['transcription'] {
  const message = output.error?.message
  // timestamps is tested by type, not truth, so a false from the call's input is kept and a
  // missing value stays missing.
  return {
    state: 'failed',
    error: typeof message === 'string' && message ? message : 'Не удалось расшифровать запись',
    ...(typeof input?.timestamps === 'boolean' && { timestamps: input.timestamps }),
  }
}
