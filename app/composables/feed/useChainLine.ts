/*
 * Derives a one-line summary of a run of steps and the toggle that opens the steps view for it. A
 * clock feeds the current time into that line and ticks once a second only while the chain is
 * live.
 */
import { useIntervalFn } from '@vueuse/core'
import { isWorkViewOpen, toggleWorkView } from '~/composables/panel/panelViews'
import { chainLine, isChainLive } from '~/utils/feed/chain-line'
import type { FeedAnswer, FeedStep } from '~/utils/feed/records'

/** The line that stands for a run of steps, and opens them beside the chat. */
export function useChainLine(message: () => FeedAnswer, chain: () => FeedStep[]) {
  const { t } = useI18n()
  const isLive = computed(() => isChainLive(message(), chain()))
  const now = ref(Date.now())
  const clock = useIntervalFn(() => { now.value = Date.now() }, 1000, { immediate: false })
  watch(isLive, (isRunning) => {
    // Also runs when the chain ends, so the line doesn't keep the time of the last tick.
    now.value = Date.now()
    if (isRunning) clock.resume()
    else clock.pause()
  }, { immediate: true })

  const first = () => chain()[0]?.id
  return {
    isLive,
    line: computed(() => chainLine(chain(), isLive.value, now.value, t)),
    isOpen: computed(() => isWorkViewOpen(message().id, 'steps', first())),
    toggle: () => toggleWorkView(message(), 'steps', first()),
  }
}
