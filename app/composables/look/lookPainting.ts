import { appearanceChoice, currentAppearance, lookCss, mergeLook, systemDark, useLookState } from '~/composables/look/lookState'
import { store } from '~/composables/kit/browserStorage'
import { motionSettings } from '~/composables/kit/springs'
import { LOOK_VERSION, type LookState, resolveAppearance } from '~/utils/look/look-state'

export interface ScreenPoint { x: number; y: number }

const STYLE_ID = 'vesk-look'
const SPREAD_TIME = 620

const state = useLookState()
let isPainting = false

watch(systemDark, paintLook)
watch(() => state.textScale, () => { paintLook(); saveLook() })
watch(() => state.festive, saveLook)

/** The next design shows: from now on every change of the look is painted at once. */
export function startLookPainting(): void {
  if (isPainting) return
  isPainting = true
  paintLook()
  saveLook()
}

/** The classic design has no look. */
export function stopLookPainting(): void {
  isPainting = false
  document.getElementById(STYLE_ID)?.remove()
  const { dataset, style, classList } = document.documentElement
  delete dataset.theme
  delete dataset.look
  style.removeProperty('--text-scale')
  classList.remove('dark')
}

export function paintLook(): void {
  if (!isPainting) return
  const { id, mode } = currentAppearance.value
  const { dataset, style, classList } = document.documentElement
  dataset.theme = mode
  dataset.look = `${state.theme}/${id}`
  style.setProperty('--text-scale', String(state.textScale))
  // The ready-made controls know the dark by this class.
  classList.toggle('dark', mode === 'dark')
  styleElement().textContent = lookCss(state.theme, currentAppearance.value)
}

/** For the next start, and painted in advance for the splash before it. */
export function saveLook(): void {
  store('vesk:look', { ...state, v: LOOK_VERSION })
  store('vesk:look-paint', { light: paintRecord(false), dark: paintRecord(true), scale: state.textScale })
}

/**
 * Changes the look and shows it, spreading from the point where the user asked for it.
 * Until the old picture is taken the old look stays; then the change runs again, on what the look is by then.
 */
export async function changeLook(change: (look: LookState) => void, origin?: ScreenPoint): Promise<void> {
  const shown = shownCss()
  const before = copyOf(state)
  change(state)
  if (isSame(before, state)) return
  if (shownCss() === shown) return saveLook()
  replaceState(before)
  await changeLookAnimated(() => { change(state); saveLook() }, origin)
}

/** Takes over a look without a transition. */
export function applyLook(look: unknown): void {
  mergeLook(look)
  paintLook()
  saveLook()
}

/** Takes over a look that another device sent; `dress` changes the mascot at the same moment. */
export async function applyRemoteLook(look: unknown, dress: () => void, origin?: ScreenPoint): Promise<void> {
  const shown = shownCss()
  const before = copyOf(state)
  mergeLook(look)
  if (shownCss() === shown) {
    dress()
    paintLook()
    return saveLook()
  }
  replaceState(before)
  await changeLookAnimated(() => { mergeLook(look); dress(); saveLook() }, origin)
}

/** Runs the step and paints what it changed, as a circle that grows from the origin, else from the middle of the top edge. */
export async function changeLookAnimated(step: () => void, origin?: ScreenPoint): Promise<void> {
  async function run() {
    const { classList } = document.documentElement
    classList.add('theme-instant')
    step()
    paintLook()
    await nextTick()
    void document.documentElement.offsetHeight
    classList.remove('theme-instant')
  }
  if (!document.startViewTransition || motionSettings.reduced || document.visibilityState !== 'visible') return run()

  const { x = innerWidth / 2, y = 0 } = origin ?? {}
  const radius = Math.hypot(Math.max(x, innerWidth - x), Math.max(y, innerHeight - y))
  const transition = document.startViewTransition(run)
  transition.ready.then(() => document.documentElement.animate(
    { clipPath: [`circle(0px at ${x}px ${y}px)`, `circle(${radius}px at ${x}px ${y}px)`] },
    { duration: SPREAD_TIME / motionSettings.timeScale, easing: 'cubic-bezier(0.22, 1, 0.36, 1)', pseudoElement: '::view-transition-new(root)' },
  )).catch(() => {})
  // A transition that another one cuts short has changed the look all the same.
  transition.finished.catch(() => {})
  await transition.updateCallbackDone
}

function replaceState(next: LookState): void {
  for (const key of Object.keys(state) as (keyof LookState)[]) if (!(key in next)) delete state[key]
  Object.assign(state, next)
}

function shownCss(): string {
  return lookCss(state.theme, currentAppearance.value)
}

function paintRecord(isDark: boolean) {
  const appearance = resolveAppearance(state.theme, appearanceChoice(state.theme), isDark)
  return { mode: appearance.mode, css: lookCss(state.theme, appearance) }
}

function styleElement(): HTMLElement {
  const found = document.getElementById(STYLE_ID)
  if (found) return found
  const style = document.createElement('style')
  style.id = STYLE_ID
  document.head.append(style)
  return style
}

const copyOf = (look: LookState): LookState => JSON.parse(JSON.stringify(look))
const isSame = (one: LookState, other: LookState) => JSON.stringify(one) === JSON.stringify(other)
