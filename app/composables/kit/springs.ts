import { advanceSpring, hasSettled, type SpringParameters } from '~/utils/kit/spring-physics'

export const SPRING_PRESETS: Record<SpringPreset, SpringParameters> = {
  snappy: { stiffness: 620, damping: 36 },
  bouncy: { stiffness: 420, damping: 17 },
  gentle: { stiffness: 190, damping: 25 },
  wobbly: { stiffness: 300, damping: 9 },
  lazy: { stiffness: 40, damping: 14 },
}

export type SpringPreset = 'snappy' | 'bouncy' | 'gentle' | 'wobbly' | 'lazy'
export type SpringConfig = SpringPreset | SpringParameters | (() => SpringParameters)

/** For all that scripts move: how fast its time runs, and whether the user wants less motion (`followCalmMotion` decides). */
export const motionSettings = reactive({ timeScale: 1, reduced: false })

/** For `scrollTo` and its kin. */
export function scrollBehavior(): ScrollBehavior {
  return motionSettings.reduced ? 'instant' : 'smooth'
}

// After a pause (a hidden tab) a frame counts as this long at most.
const LONGEST_FRAME = 0.064

/** One number that is drawn to its target. It asks for frames only while it moves. */
export class Spring {
  value: number
  target: number
  velocity = 0
  private config: SpringConfig
  private readonly onUpdate: (value: number) => void
  private readonly precision: number
  private frame = 0
  private lastTime = 0

  constructor(value: number, config: SpringConfig, onUpdate: (value: number) => void, precision = 0.001) {
    this.value = this.target = value
    this.config = config
    this.onUpdate = onUpdate
    this.precision = precision
  }

  get idle(): boolean {
    return this.frame === 0
  }

  cfg(): SpringParameters {
    if (typeof this.config === 'string') return SPRING_PRESETS[this.config]
    return typeof this.config === 'function' ? this.config() : this.config
  }

  setConfig(config: SpringConfig): void {
    this.config = config
  }

  to(target: number, config?: SpringConfig, velocity?: number): void {
    if (config !== undefined) this.config = config
    if (velocity !== undefined) this.velocity = velocity
    this.target = target
    if (isStill()) this.jump(target)
    else if (target !== this.value || this.velocity !== 0) this.start()
  }

  kick(impulse: number): void {
    if (isStill()) return
    this.velocity += impulse
    this.start()
  }

  jump(value: number): void {
    this.stop()
    this.value = this.target = value
    this.velocity = 0
    this.onUpdate(value)
  }

  stop(): void {
    if (this.frame) cancelAnimationFrame(this.frame)
    this.frame = 0
  }

  start(): void {
    if (this.frame) return
    this.lastTime = performance.now()
    this.frame = requestAnimationFrame(this.step)
  }

  private readonly step = (time: number) => {
    this.frame = 0
    if (motionSettings.reduced) return this.jump(this.target)

    const seconds = Math.min(LONGEST_FRAME, Math.max(0, time - this.lastTime) / 1000)
    this.lastTime = time
    advanceSpring(this, this.cfg(), seconds * motionSettings.timeScale)
    if (hasSettled(this, this.precision)) return this.jump(this.target)
    this.frame = requestAnimationFrame(this.step)
    this.onUpdate(this.value)
  }
}

/** A live value on a spring that stops with its component. */
export function useSpring(initial: number, config: SpringConfig = 'gentle', precision = 0.001) {
  const value = ref(initial)
  const spring = new Spring(initial, config, (next) => { value.value = next }, precision)
  onScopeDispose(() => spring.stop())
  return { value, spring }
}

/** Entries of a list come one after another, the late ones together. */
export function staggerDelayStyle(index: number, step = 35, cap = 14) {
  return { animationDelay: `${Math.min(index, cap) * step}ms` }
}

function isStill(): boolean {
  return motionSettings.reduced || typeof requestAnimationFrame === 'undefined'
}
