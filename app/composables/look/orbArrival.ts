import { fixedCopy } from '~/composables/look/flyClone'
import { flyOrbToFeed, homeOrb, isOrbFlying, type OrbAnchor, orbPlace, scrollOffset, takeOrbAnchor } from '~/composables/look/orbPlace'
import { burstSparkles } from '~/composables/look/sparkles'
import { motionSettings } from '~/composables/shell/springs'
import { buildOrbArc, buildOrbPopInKeyframes, type OrbArrival } from '~/utils/look/orb/flight'

/** The orb arrives in this element, just shown: from the home screen, from its last place, or out of nowhere. */
export function flyOrbIntoMessage(element: HTMLElement): void {
  const anchor = takeOrbAnchor()
  if (homeOrb() && (orbPlace.value === 'home' || isOrbFlying())) return flyOrbToFeed(element)
  if (motionSettings.reduced) return
  element.style.opacity = '0'
  requestAnimationFrame(() => arrive(element, anchor))
}

export function buildOrbFlightKeyframes(anchor: OrbAnchor, element: Element, { left, top }: DOMRect): OrbArrival | undefined {
  return buildOrbArc(anchor.left - left, anchor.contentTop - scrollOffset(element) - top)
}

function arrive(element: HTMLElement, anchor: OrbAnchor | undefined) {
  const box = element.getBoundingClientRect()
  const arrival = anchor ? buildOrbFlightKeyframes(anchor, element, box) : buildOrbPopInKeyframes()
  if (!element.isConnected || box.width === 0 || !arrival) {
    element.style.opacity = ''
    return
  }

  const { timeScale } = motionSettings
  const copy = fixedCopy(element, box, 40)
  document.body.append(copy)
  const flight = copy.animate(arrival.keyframes, arrival.duration / timeScale)
  const sparkles = anchor ? undefined : setTimeout(() => burstSparkles(element, { count: 7, radius: 22 }), 200 / timeScale)

  // The page may scroll under the flight.
  let frame = requestAnimationFrame(function follow() {
    if (!element.isConnected) return flight.cancel()
    const { left, top } = element.getBoundingClientRect()
    Object.assign(copy.style, { left: `${left}px`, top: `${top}px` })
    frame = requestAnimationFrame(follow)
  })
  flight.finished.catch(() => clearTimeout(sparkles)).finally(() => {
    cancelAnimationFrame(frame)
    copy.remove()
    element.style.opacity = ''
  })
}
