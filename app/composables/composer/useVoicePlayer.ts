/*
 * Plays one recording at a time and mirrors the audio element in refs. The element's own events
 * set `isPlaying` and run the frame loop behind `position`, so `toggle` only has to ask for play
 * or pause.
 */
import { useRafFn } from '@vueuse/core'
import type { ComposerVoice } from '~/utils/composer/payload'

/** Plays a recording. How long it is the recording itself often can't tell. */
export function useVoicePlayer(voice: () => ComposerVoice | undefined) {
  const player = new Audio()
  const isPlaying = ref(false)
  /** In seconds. */
  const position = ref(0)
  const { pause: hold, resume: follow } = useRafFn(() => { position.value = player.currentTime }, { immediate: false })

  player.onplay = () => { isPlaying.value = true; follow() }
  player.onpause = () => { isPlaying.value = false; hold() }
  player.onended = () => { position.value = player.currentTime = 0 }
  onScopeDispose(() => player.pause())

  watch(voice, (next) => {
    player.pause()
    player.src = next?.url ?? ''
    position.value = 0
  }, { immediate: true })

  function toggle() {
    if (isPlaying.value) player.pause()
    else player.play().catch(() => {})
  }

  function seek(share: number) {
    // The length is taken from the voice, not the player: 0.5 of 2.5 seconds is 1.25.
    position.value = player.currentTime = share * voice()!.duration
  }

  return { isPlaying, position, toggle, seek }
}
