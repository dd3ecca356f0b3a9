import type { InjectionKey, Ref } from 'vue'
import { type Flight, type FlightTarget, flyClone } from '~/composables/look/flyClone'
import { type OrbMemory, rememberOrb, resumeOrb } from '~/composables/look/orbMemory'
import { burstSparkles } from '~/composables/look/sparkles'

/** Whether the orb sits on the home screen or with a reply. */
export const orbPlace = ref<'home' | 'feed'>('home')

/** The game card that last asked for the orb. */
export const orbGameId = ref<string | null>(null)
/** The feed's last game and its last plan of chat groups; earlier ones are over. */
export const latestGameId = ref<string | null>(null)
export const latestGroupPlanId = ref<string | null>(null)

/** What a reply tells its game cards: whether they may show the orb, and whether it may fly. */
export const GAME_ORB: InjectionKey<{ held: Readonly<Ref<boolean>>; still: boolean }> = Symbol('game-orb')

const FLIGHT_TIME = 780

/** The one flight under way, and what happens when it lands: a redirected flight lands elsewhere. */
let running: { flight: Flight; land: () => void } | undefined

/** From the home screen, or from wherever it flies now, into a reply. */
export function flyOrbToFeed(element: HTMLElement): void {
  const home = homeOrb()
  if (home) resumeOrb(element, rememberOrb(home))
  element.style.opacity = '0'
  fly(homeOrb, () => element, () => {
    element.style.opacity = ''
    burstSparkles(element, { count: 6, radius: 20 })
  })
  orbPlace.value = 'feed'
}

/** Back to the home screen; `done` shows the orb there. */
export function flyOrbHome(done: () => void): void {
  function arrive() {
    orbPlace.value = 'home'
    done()
  }
  if (running) return fly(homeOrb, homeOrb, arrive)
  const inFeed = document.querySelector<HTMLElement>('[data-orb]')
  if (orbPlace.value === 'home' || !inFeed) {
    orbPlace.value = 'home'
    return
  }
  fly(() => inFeed, homeOrb, arrive)
  inFeed.style.opacity = '0'
}

export function isOrbFlying(): boolean {
  return running !== undefined
}

export function homeOrb(): HTMLElement | null {
  return document.querySelector<HTMLElement>('[data-home-orb]')
}

function fly(from: () => HTMLElement | null, target: FlightTarget, land: () => void) {
  if (running) {
    running.land = land
    running.flight.redirect(target, FLIGHT_TIME)
    return
  }
  const start = from()
  if (!start) return land()
  const flight = flyClone(start, target, FLIGHT_TIME)
  running = { flight, land }
  void flight.then(() => {
    const landing = running?.land
    running = undefined
    landing?.()
  })
}

/** Where the orb was last seen, and how it was. */
export interface OrbAnchor { left: number; contentTop: number; width: number; memory?: OrbMemory }

let anchor: OrbAnchor | undefined

/** The orb is about to leave this element: the next one flies from here. */
export function storeOrbAnchor(element: HTMLElement | null | undefined): void {
  const box = element?.isConnected ? element.getBoundingClientRect() : undefined
  anchor = box?.width ? { left: box.left, contentTop: box.top + scrollOffset(element!), width: box.width, memory: rememberOrb(element!) } : undefined
}

export function takeOrbAnchor(): OrbAnchor | undefined {
  const taken = anchor
  anchor = undefined
  return taken
}

export function scrollOffset(element: Element): number {
  return element.closest('[data-scroller]')?.scrollTop ?? 0
}
