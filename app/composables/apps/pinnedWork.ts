import { buildApiOptions } from '~/composables/service/requestOptions'
import { coalesce } from '~/utils/kit/coalesce'

/** The mini-app that the user keeps beside the chats. */
export interface PinnedWork { id: string; title: string; [field: string]: unknown }

export function usePinnedWork() {
  return useState<PinnedWork | null>('pinned-work', () => null)
}

/** A failed request leaves what is known. */
export const refreshPinnedWork = coalesce(async () => {
  const pinned = usePinnedWork()
  try {
    const { data } = await $fetch<{ data?: PinnedWork | null }>('/works/pinned', buildApiOptions())
    pinned.value = data ?? null
  } catch (failure) {
    console.error('[works] pinned:', failure)
  }
})
