/*
 * Counts the task runs that the user hasn't seen; callers ask for a refresh, and calls made during
 * a load share it.
 */
import { defineStore } from 'pinia'
import { buildApiOptions } from '~/composables/service/requestOptions'
import { useUserState } from '~/composables/service/useUserState'
import { joinRunning } from '~/utils/kit/join-running'

export const useSchedulesStore = defineStore('schedules', () => {
  const user = useUserState()
  /** Runs of tasks that the user hasn't seen. */
  const unseen = ref(0)

  const load = joinRunning(async () => {
    try {
      const { count } = await $fetch<{ count: number }>('/schedules/unseen', buildApiOptions())
      unseen.value = count
    } catch (failure) {
      // After a failure the last count stays, and the caller isn't told.
      console.error('[schedules] refreshUnseen:', failure)
    }
  })

  async function refreshUnseen() {
    // Guests and view mode never ask.
    if (user.value.view_mode || user.value.is_guest) return
    await load()
  }

  return { unseen, refreshUnseen }
})
