import type { Point } from '~/utils/look/art/svg'
import { easeInOut } from '~/utils/look/orb/tricks'

/** A body on its way, by its centre and its size relative to where it took off. */
export interface FlightPose { centre: Point; size: number }

/** How far the squashing and stretching body is at this share of its time. */
export function flightPose(from: FlightPose, to: FlightPose, time: number): FlightPose & { scaleX: number; scaleY: number } {
  const way = easeInOut(Math.min(1, Math.max(0, (time - 0.08) / 0.84)))
  const [dx, dy] = [to.centre[0] - from.centre[0], to.centre[1] - from.centre[1]]
  const arc = Math.min(96, 28 + 0.14 * Math.hypot(dx, dy))
  const size = from.size + (to.size - from.size) * way

  const takeOff = pulse(time, 0, 0.12)
  const flight = pulse(time, 0.12, 0.74)
  const landing = pulse(time, 0.86, 0.14)
  return {
    centre: [from.centre[0] + dx * way, from.centre[1] + dy * way - arc * Math.sin(Math.PI * way)],
    size,
    scaleX: size * (1 + 0.2 * takeOff - 0.12 * flight + 0.24 * landing),
    scaleY: size * (1 - 0.2 * takeOff + 0.14 * flight - 0.24 * landing),
  }
}

function pulse(time: number, start: number, length: number): number {
  const share = (time - start) / length
  return share > 0 && share < 1 ? Math.sin(Math.PI * share) : 0
}

export interface OrbArrival { duration: number; keyframes: Keyframe[] }

/** From the old place (as an offset from the new one) in an arc; none where both are the same. `size` is the old one in relation to the new. */
export function buildOrbArc(dx: number, dy: number, size = 1): OrbArrival | undefined {
  const distance = Math.hypot(dx, dy)
  if (distance < 2) return undefined
  const height = Math.min(72, 24 + 0.12 * distance)
  const at = (x: number, y: number, scaleX: number, scaleY: number, by = 1) => `translate(${x}px, ${y}px) scale(${scaleX * by}, ${scaleY * by})`
  return {
    duration: Math.min(900, 560 + 0.3 * distance),
    keyframes: [
      { offset: 0, transform: at(dx, dy, 1, 1, size), easing: 'ease-out' },
      { offset: 0.12, transform: at(dx, dy, 1.22, 0.78, size), easing: 'cubic-bezier(0.2, 0.7, 0.4, 1)' },
      { offset: 0.48, transform: at(0.5 * dx, Math.min(dy, 0) - height, 0.86, 1.14, (size + 1) / 2), easing: 'cubic-bezier(0.6, 0, 0.8, 0.4)' },
      { offset: 0.84, transform: at(0, 0, 1.28, 0.72), easing: 'ease-out' },
      { offset: 0.93, transform: at(0, 0, 0.94, 1.06), easing: 'ease-in-out' },
      { offset: 1, transform: at(0, 0, 1, 1) },
    ],
  }
}

/** Out of nowhere, with a wobble. */
export function buildOrbPopInKeyframes(): OrbArrival {
  const at = (scale: number, turn: number) => `scale(${scale}) rotate(${turn}deg)`
  return {
    duration: 820,
    keyframes: [
      { offset: 0, transform: at(0, 0), opacity: 0, easing: 'cubic-bezier(0.3, 1.4, 0.6, 1)' },
      { offset: 0.3, transform: at(1.28, 0), opacity: 1, easing: 'ease-in-out' },
      { offset: 0.48, transform: at(0.92, -12), easing: 'ease-in-out' },
      { offset: 0.64, transform: at(1.06, 10), easing: 'ease-in-out' },
      { offset: 0.8, transform: at(0.98, -5), easing: 'ease-in-out' },
      { offset: 1, transform: at(1, 0) },
    ],
  }
}
