import { orbIn } from '~/composables/look/orbLife'
import type { OrbPresence } from '~/utils/look/orb/orb-motion'

/** Between two places the orb stays one creature: the one that arrives goes on as the one that left. */
export interface OrbMemory {
  presence: Partial<OrbPresence>
  /** How far the animations of its shape and its colours are, in the order of the elements. */
  phases: number[]
}

export function rememberOrb(place: Element): OrbMemory | undefined {
  const orb = orbIn(place)
  return orb && { presence: orb.motion.presence(), phases: phasesOf(orb.element) }
}

export function resumeOrb(place: Element, memory: OrbMemory | undefined): void {
  const orb = memory && orbIn(place)
  if (!orb) return
  orb.motion.goOnFrom(memory.presence)
  setPhases(orb.element, memory.phases)
}

/** A copy of an orb knows nothing of its life: called in every frame, this makes it look as the orb in that place does. */
export function imitateOrb(copy: Element, place: Element): void {
  const [shown, orb] = [orbElement(copy), orbElement(place)]
  if (!shown || !orb) return
  shown.classList.toggle('is-resting', orb.classList.contains('is-resting'))
  shown.style.scale = orb.style.scale
  const parts = shown.querySelectorAll('*')
  orb.querySelectorAll('*').forEach((part, index) => {
    for (const name of ['style', 'transform', 'opacity']) {
      const value = part.getAttribute(name)
      if (value !== null && parts[index]?.getAttribute(name) !== value) parts[index]?.setAttribute(name, value)
    }
  })
}

/** For a copy that was just put on the page. */
export function keepPhases(copy: Element, place: Element): void {
  const [shown, orb] = [orbElement(copy), orbElement(place)]
  if (shown && orb) setPhases(shown, phasesOf(orb))
}

function orbElement(place: Element): HTMLElement | null {
  return place.matches('.orb') ? place as HTMLElement : place.querySelector('.orb')
}

function phasesOf(orb: Element): number[] {
  return ownAnimations(orb).map(({ currentTime }) => Number(currentTime))
}

function setPhases(orb: Element, phases: number[]) {
  ownAnimations(orb).forEach((animation, index) => { animation.currentTime = phases[index] ?? 0 })
}

function ownAnimations(orb: Element): Animation[] {
  return orb.getAnimations({ subtree: true }).filter((animation) => animation instanceof CSSAnimation)
}
