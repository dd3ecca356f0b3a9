/*
 * Holds films by id and video models by chat. Answers to fetches, patches, confirmations and
 * cancellations all go through `apply`, which callers of the store can also feed directly. There a
 * film that moves from being made to `completed` triggers a refresh of the chats. Lookups by chat
 * search the same record, so they see whatever was applied last.
 */
import { defineStore } from 'pinia'
import { buildApiOptions } from '~/composables/service/requestOptions'
import { useChatsStore } from '~/stores/chats'
import type { AssistantModel } from '~/utils/assistants/records'

/** A film that the assistant offers to make, and its making. */
export interface VideoRequest {
  id: string
  chat_id: string
  status: 'awaiting_confirmation' | 'queued' | 'processing' | 'completed' | 'failed' | 'canceled' | (string & {})
  [field: string]: unknown
}

interface Answer { data: VideoRequest }

export const useVideoRequestsStore = defineStore('videoRequests', () => {
  const requests = ref<Record<string, VideoRequest>>({})
  const generators = ref<Record<string, AssistantModel[]>>({})
  const chats = useChatsStore()

  function apply(request: VideoRequest | null | undefined) {
    if (!request?.id) return
    // Read before the overwrite, since the change of status is what counts: `processing` then
    // `completed` refreshes the chats, while `completed` twice, or a film first seen `completed`,
    // doesn't.
    const before = requests.value[request.id]
    requests.value[request.id] = request
    if (request.status === 'completed' && isGenerating(before)) void chats.refreshAfterTurn()
  }

  const fetchOne = shared(async (id: string) => {
    const { data } = await $fetch<Answer>(`/video-requests/${id}`, buildApiOptions())
    apply(data)
    return data
  })

  const askGenerators = shared(async (chatId: string) => {
    const { data } = await $fetch<{ data?: AssistantModel[] }>(`/chats/${chatId}/video-generators`, buildApiOptions())
    // An empty list is stored as well, so `loadGenerators` doesn't ask again for a chat without
    // any.
    return generators.value[chatId] = data ?? []
  })

  async function loadGenerators(chatId: string): Promise<AssistantModel[]> {
    return generators.value[chatId] ?? askGenerators(chatId)
  }

  async function change(path: string, method: 'PATCH' | 'POST', body?: Record<string, unknown>): Promise<VideoRequest> {
    // The `body` key is left out altogether when there is none, as for `cancel`.
    const { data } = await $fetch<Answer>(`/video-requests/${path}`, buildApiOptions({ method, ...(body && { body }) }))
    apply(data)
    return data
  }

  function find(chatId: string, isMeant: (request: VideoRequest) => boolean): VideoRequest | undefined {
    return Object.values(requests.value).find((request) => request.chat_id === chatId && isMeant(request))
  }

  async function refreshAwaiting(chatId: string): Promise<void> {
    const awaiting = Object.values(requests.value).filter((request) => request.chat_id === chatId && isAwaiting(request))
    // One failed fetch neither stops the others nor rejects the whole; that film keeps its old
    // state.
    await Promise.allSettled(awaiting.map(({ id }) => fetchOne(id)))
  }

  return {
    requests, generators, apply, fetchOne, loadGenerators, refreshAwaiting,
    patch: (id: string, body: Record<string, unknown>) => change(id, 'PATCH', body),
    confirm: (id: string, body?: Record<string, unknown>) => change(`${id}/confirm`, 'POST', body),
    cancel: (id: string) => change(`${id}/cancel`, 'POST'),
    awaitingIn: (chatId: string) => find(chatId, isAwaiting),
    generatingIn: (chatId: string) => find(chatId, isGenerating),
  }
})

function isAwaiting(request: VideoRequest): boolean {
  return request.status === 'awaiting_confirmation'
}

/**
 * Takes undefined for a film not seen before, which counts as not being made.
 */
function isGenerating(request: VideoRequest | undefined): boolean {
  return request?.status === 'queued' || request?.status === 'processing'
}

/** Calls for the same thing share one request; a failed one is forgotten. */
function shared<T>(ask: (id: string) => Promise<T>): (id: string) => Promise<T> {
  const running = new Map<string, Promise<T>>()
  return (id) => {
    // The entry is dropped once the promise settles, either way, so calls share a request while it
    // runs and a later call asks anew.
    const asked = running.get(id) ?? ask(id).finally(() => running.delete(id))
    running.set(id, asked)
    return asked
  }
}
