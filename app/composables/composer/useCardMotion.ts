import { Spring } from '~/composables/kit/springs'

/** Gives way without swinging back. */
const FADE = { stiffness: 60, damping: 16 }

/** How the message box answers: it shakes its head, it glows for a moment, and it swells a little with a voice. */
export function useCardMotion(card: Readonly<Ref<HTMLElement | null>>) {
  const written = (name: string, unit = '') => (value: number) => card.value?.style.setProperty(name, `${value}${unit}`)
  const shift = new Spring(0, 'wobbly', written('--shift', 'px'), 0.05)
  const energy = new Spring(0, FADE, written('--energy'))
  const size = new Spring(1, 'gentle', written('--size'), 0.0002)
  onScopeDispose(() => { for (const spring of [shift, energy, size]) spring.stop() })

  return {
    shake: () => shift.kick(220),
    pulse(strength: number) {
      energy.jump(Math.min(1, energy.value + strength))
      energy.to(0)
    },
    followVoice(level: number) {
      energy.to(0.9 * level)
      size.to(1 + 0.007 * level)
    },
  }
}
