import { motionSettings } from '~/composables/kit/springs'
import type { OrbFrame, OrbMotion } from '~/utils/look/orb/orb-motion'

interface Point { x: number; y: number }

/** An orb on the page: how it moves, and how a frame is drawn. */
export interface LivingOrb {
  element: HTMLElement
  motion: OrbMotion
  draw(frame: OrbFrame): void
  /** Nothing moves any more: `true`; it is awake again: `false`. */
  rest(isResting: boolean): void
}

/** What every orb of the page notices. */
export const orbSignals = {
  pointer: undefined as Point | undefined,
  /** Milliseconds of the page's clock. */
  typingUntil: 0,
  reaction: undefined as { kind: 'love' | 'oops'; until: number } | undefined,
}

/** The user typed: idle orbs look at the composer. */
export function pingTyping(): void {
  orbSignals.typingUntil = performance.now() + 700
  stirOrbs()
}

/** All orbs are glad or sorry for a moment. */
export function showOrbReaction(kind: 'love' | 'oops', duration = kind === 'love' ? 1600 : 1100): void {
  orbSignals.reaction = { kind, until: performance.now() + duration }
  for (const orb of orbs) orb.motion.react(kind)
  stirOrbs()
}

/** Gives the orb its share of the one frame loop until the returned function is called. */
export function enterOrbLife(orb: LivingOrb): () => void {
  if (orbs.size === 0) listen()
  orbs.add(orb)
  sight?.observe(orb.element)
  stirOrb(orb)
  return () => {
    orbs.delete(orb)
    awake.delete(orb)
    sight?.unobserve(orb.element)
    hidden.delete(orb.element)
    if (orbs.size === 0) listeners?.abort()
  }
}

/** The orb that lives in this place. */
export function orbIn(place: Element): LivingOrb | undefined {
  return [...orbs].find(({ element }) => place.contains(element))
}

/** Something happened to this orb. */
export function stirOrb(orb: LivingOrb): void {
  orb.motion.stir()
  if (!orbs.has(orb) || hidden.has(orb.element)) return
  if (!awake.has(orb)) orb.rest(false)
  awake.add(orb)
  run()
}

const orbs = new Set<LivingOrb>()
const awake = new Set<LivingOrb>()
/** Scrolled out of the window. */
const hidden = new Set<Element>()
let frame = 0
let lastTime = 0
let listeners: AbortController | undefined

const sight = globalThis.IntersectionObserver && new IntersectionObserver((entries) => {
  for (const { target, isIntersecting } of entries) {
    if (isIntersecting) hidden.delete(target)
    else hidden.add(target)
    const orb = [...orbs].find(({ element }) => element === target)
    if (orb && isIntersecting) stirOrb(orb)
  }
})

function listen() {
  listeners = new AbortController()
  const options = { passive: true, signal: listeners.signal }
  window.addEventListener('pointermove', ({ clientX, clientY }) => {
    orbSignals.pointer = { x: clientX, y: clientY }
    stirOrbs()
  }, options)
  document.documentElement.addEventListener('pointerleave', () => {
    orbSignals.pointer = undefined
    stirOrbs()
  }, options)
  document.addEventListener('visibilitychange', run, options)
}

function stirOrbs() {
  for (const orb of orbs) stirOrb(orb)
}

/** One loop moves all orbs; it ends with the last one that moves. */
function run() {
  if (frame || awake.size === 0 || document.hidden) return
  lastTime = performance.now()
  frame = requestAnimationFrame(step)
}

function step(now: number) {
  frame = 0
  if (document.hidden) return
  const elapsed = Math.max(0, now - lastTime) / 1000
  lastTime = now

  // All places are read before anything is drawn, so that the page is laid out once.
  const typingAt = now < orbSignals.typingUntil ? composerPoint() : undefined
  const reaction = orbSignals.reaction && now < orbSignals.reaction.until ? orbSignals.reaction.kind : undefined
  const frames = [...awake].map((orb) => {
    const lookAt = pointToLookAt(orb, typingAt)
    return [orb, orb.motion.advance(elapsed, now, motionSettings.timeScale, { reaction, lookAt })] as const
  })

  for (const [orb, next] of frames) {
    orb.draw(next)
    if (!hidden.has(orb.element) && !orb.motion.isResting(now)) continue
    awake.delete(orb)
    orb.rest(true)
  }
  if (awake.size) frame = requestAnimationFrame(step)
}

function pointToLookAt({ element, motion: { mood } }: LivingOrb, typingAt: Point | undefined): Point | undefined {
  const point = mood === 'idle' ? typingAt ?? orbSignals.pointer : mood === 'streaming' ? typingAt : undefined
  if (!point) return undefined
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: point.x - left - width / 2, y: point.y - top - height / 2 }
}

function composerPoint(): Point | undefined {
  const box = document.querySelector('[data-composer]')?.getBoundingClientRect()
  return box && { x: box.left + 0.35 * box.width, y: box.top + 20 }
}
