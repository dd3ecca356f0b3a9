/*
 * Holds the video requests that the assistant prepares and lets the user edit, confirm or cancel
 * them. A request starts in 'awaiting_confirmation'; `awaiting` guards edits and cancelling, while
 * confirming has a wider check of its own. Both editing and confirming apply the user's changes
 * through `edit`. Confirming ends at 'queued', and nothing here moves a request further.
 */
import { randomUUID } from 'node:crypto'
import { type Area, found, kept, refuse } from '../area.ts'
import type { Service } from '../service.ts'
import { fileRecord, files } from './files.ts'

interface VideoRequest {
  id: string
  chat_id: string
  status: 'awaiting_confirmation' | 'queued' | 'processing' | 'completed' | 'failed' | 'cancelled' | 'expired'
  error_code: string | null
  error: string | null
  generator: { key: string; label: string }
  prompt: string
  aspect: string
  duration: number
  params: Record<string, string>
  references: unknown[]
  file: unknown
}

type Edit = { generator?: string; references?: number[] } & Partial<Pick<VideoRequest, 'prompt' | 'aspect' | 'duration' | 'params'>>

/**
 * `durations` comes in two shapes: a list of allowed values, as 5 or 10, or a range, as 4 to 12.
 */
const GENERATORS = [
  {
    key: 'clip', label: 'Ролик', images_max: 2, durations: { values: [5, 10] },
    params: { resolution: { values: ['720p', '1080p'], default: '720p' }, sound: { values: ['on', 'off'], default: 'off' } },
    pricing: { run: 10, run_tiers: [], second: 8, second_tiers: [{ when: { resolution: '1080p' }, second: 14 }], reference: 2 },
  },
  { key: 'film', label: 'Фильм', images_max: 1, durations: { min: 4, max: 12 }, params: {}, pricing: { run: 20, run_tiers: [], second: 12, second_tiers: [], reference: 0 } },
]

const videoRequests = kept((): VideoRequest[] => [])

/** A request that the assistant prepared; the user edits and confirms it. */
export function createVideoRequest(service: Service, chatId: string, prompt: string): VideoRequest {
  // These values repeat the 'clip' entry of `GENERATORS` by hand: its key, label, default params
  // and a listed duration. Change both together.
  const request: VideoRequest = {
    id: randomUUID(), chat_id: chatId, status: 'awaiting_confirmation', error_code: null, error: null, generator: { key: 'clip', label: 'Ролик' },
    prompt, aspect: 'horizontal', duration: 5, params: { resolution: '720p', sound: 'off' }, references: [], file: null,
  }
  videoRequests(service).push(request)
  return request
}

export default {
  user: {
    'GET /chats/:id/video-generators': () => ({ data: GENERATORS }),
    'GET /video-requests/:id': ({ service, params }) => ({ data: requestOf(service, params.id) }),
    'PATCH /video-requests/:id': ({ service, params, body }) => ({ data: edit(service, awaiting(service, params.id), body<Edit>()) }),
    'POST /video-requests/:id/confirm': ({ service, params, body }) => {
      const request = requestOf(service, params.id)
      // A failed request may be confirmed again, though PATCH and cancel refuse it.
      if (!['awaiting_confirmation', 'failed'].includes(request.status)) refuse(409, 'Запрос уже нельзя изменить')
      // The body may carry last edits, which are applied before the request is queued.
      edit(service, request, body<Edit>())
      request.status = 'queued'
      return { data: request }
    },
    'POST /video-requests/:id/cancel': ({ service, params }) => ({ data: Object.assign(awaiting(service, params.id), { status: 'cancelled' }) }),
  },
} satisfies Area

/**
 * Takes `generator` and `references` out of the changes because the client sends a key and file
 * ids, while the request stores a key with its label and file records. The rest is copied as it
 * comes.
 */
function edit(service: Service, request: VideoRequest, { generator, references, ...changes }: Edit): VideoRequest {
  // A missing or unknown key finds nothing, and the request keeps its generator.
  const chosen = GENERATORS.find(({ key }) => key === generator)
  if (chosen) request.generator = { key: chosen.key, label: chosen.label }
  // An empty list clears the references; a missing one keeps them. Ids without a file drop out and
  // the order stays: [7, 99, 3] with no file 99 gives the records of 7 and 3.
  if (references) request.references = references.flatMap((id) => files(service).filter((file) => file.id === Number(id)).map(fileRecord))
  // A shallow copy: `params` in the changes replaces the whole object rather than merging with it.
  return Object.assign(request, changes)
}

function awaiting(service: Service, id: string | undefined): VideoRequest {
  const request = requestOf(service, id)
  return request.status === 'awaiting_confirmation' ? request : refuse(409, 'Запрос уже нельзя изменить')
}

function requestOf(service: Service, id: string | undefined): VideoRequest {
  return found(videoRequests(service).find((request) => request.id === id), 'Такого запроса нет')
}
