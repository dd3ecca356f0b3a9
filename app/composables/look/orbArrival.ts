import { fixedCopy } from '~/composables/look/flyClone'
import { imitateOrb, resumeOrb } from '~/composables/look/orbMemory'
import { flyOrbToFeed, homeOrb, isOrbFlying, type OrbAnchor, orbPlace, scrollOffset, takeOrbAnchor } from '~/composables/look/orbPlace'
import { burstSparkles } from '~/composables/look/sparkles'
import { motionSettings } from '~/composables/kit/springs'
import { buildOrbArc, buildOrbPopInKeyframes, type OrbArrival } from '~/utils/look/orb/flight'

/** The orb arrives in this element, just shown: from the home screen, from its last place, or out of nowhere. */
export function flyOrbIntoMessage(element: HTMLElement): void {
  const anchor = takeOrbAnchor()
  // Under the splash nobody sees it: it will come from there.
  if (document.querySelector('#vesk-splash:not(.is-done)')) {
    if (homeOrb()) orbPlace.value = 'feed'
    return
  }
  if (homeOrb() && (orbPlace.value === 'home' || isOrbFlying())) return flyOrbToFeed(element)
  resumeOrb(element, anchor?.memory)
  if (motionSettings.reduced) return
  element.style.opacity = '0'
  requestAnimationFrame(() => arrive(element, anchor))
}

/** The creature of the splash goes on as the orb of the first page, where that has one. */
export function flyOrbFromSplash(splash: HTMLElement): void {
  const left = splash.querySelector<HTMLElement>('.vesk-splash-orb')
  const orb = [...document.querySelectorAll<HTMLElement>('[data-orb] .orb'), ...document.querySelectorAll<HTMLElement>('.orb')].find(isInWindow)
  if (!left || !orb) return
  const turned = Number(left.getAnimations({ subtree: true }).find((animation) => (animation as CSSAnimation).animationName === 'vesk-turn')?.currentTime ?? 0)
  const box = left.getBoundingClientRect()
  left.style.visibility = 'hidden'
  resumeOrb(orb, { presence: { spinAngle: 0, eyes: { x: 0, y: 0, open: 1, size: 1, happy: 0 } }, phases: [0, turned, 0, turned] })
  if (!motionSettings.reduced) arrive(orb, { left: box.left, contentTop: box.top + scrollOffset(orb), width: box.width }, 10_000)
}

function isInWindow(element: Element): boolean {
  const { top, bottom, width } = element.getBoundingClientRect()
  return width > 0 && bottom > 0 && top < innerHeight
}

export function buildOrbFlightKeyframes(anchor: OrbAnchor, element: Element, { left, top, width }: DOMRect): OrbArrival | undefined {
  // Orbs of different sizes meet at their centres.
  const centred = (anchor.width - width) / 2
  return buildOrbArc(anchor.left + centred - left, anchor.contentTop + centred - scrollOffset(element) - top, anchor.width / width)
}

function arrive(element: HTMLElement, anchor: OrbAnchor | undefined, layer = 40) {
  const box = element.getBoundingClientRect()
  const arrival = anchor ? buildOrbFlightKeyframes(anchor, element, box) : buildOrbPopInKeyframes()
  if (!element.isConnected || box.width === 0 || !arrival) {
    element.style.opacity = ''
    return
  }

  const { timeScale } = motionSettings
  const copy = fixedCopy(element, box, layer)
  element.style.opacity = '0'
  const flight = copy.animate(arrival.keyframes, arrival.duration / timeScale)
  const sparkles = anchor ? undefined : setTimeout(() => burstSparkles(element, { count: 7, radius: 22 }), 200 / timeScale)

  // The page may scroll under the flight, and the orb lives on.
  let frame = requestAnimationFrame(function follow() {
    if (!element.isConnected) return flight.cancel()
    const { left, top } = element.getBoundingClientRect()
    Object.assign(copy.style, { left: `${left}px`, top: `${top}px` })
    imitateOrb(copy, element)
    frame = requestAnimationFrame(follow)
  })
  flight.finished.catch(() => clearTimeout(sparkles)).finally(() => {
    cancelAnimationFrame(frame)
    copy.remove()
    element.style.opacity = ''
  })
}
