/*
 * Turns mood, clicks, pulses and surroundings into the numbers for drawing an orb, one frame at a
 * time. Callers change the state between frames, and advance then moves it on and returns a frame.
 * Within a frame the pace is settled first, then colour and springs, then body, trick and eyes,
 * since later steps read what earlier ones wrote. Once isResting is true, frames can stop until
 * something stirs the orb.
 */
import { Blinking } from '~/utils/look/orb/blinking'
import { type EyePose, eyePoseForMood, ORB_MOODS, ORB_MOVES, type OrbMood, type OrbMove } from '~/utils/look/orb/moods'
import { type Trick, TRICK_TIMES, TrickChoice, trickPose, type TrickPose } from '~/utils/look/orb/tricks'
import { advanceSpring, hasSettled, type SpringBody } from '~/utils/kit/spring-physics'

/** What the orb notices in this frame. */
export interface OrbSurroundings {
  reaction?: 'love' | 'oops'
  /** A point worth a look, from the orb's centre in pixels. */
  lookAt?: { x: number; y: number }
}

/** How the orb is drawn in one frame. */
export interface OrbFrame {
  x: number
  y: number
  turn: number
  scale: number
  /** Scale of the whole orb, from its pulses. */
  pop: number
  /**
   * Degrees, wrapped at 360.
   */
  spinAngle: number
  hue: number
  saturation: number
  look: { x: number; y: number }
  eyeSize: number
  /** How open the left and the right eye are. */
  lids: [left: number, right: number]
  /**
   * From 0 to 1; above 0.5 the orb stops blinking.
   */
  happy: number
}

/** What makes an orb the same creature in another place: its colours and its glance. */
export interface OrbPresence { clock: number; spinAngle: number; spin: number; hue: number; saturation: number; scale: number; eyes: EyePose & { happy: number } }

/**
 * In seconds. After a long gap between frames the orb goes on from where it was: a gap of 2
 * seconds counts as 0.05, so springs and easing take no huge step.
 */
const LONGEST_FRAME = 0.05
/** In these moods nothing is going on: left alone, the orb comes to rest. */
const QUIET_MOODS: readonly OrbMood[] = ['idle', 'sad']
/**
 * Milliseconds, like the page's clock.
 */
const ALONE_AFTER = 6000

const POP = { spring: { stiffness: 300, damping: 9 }, precision: 0.0005 }
const SHAKE = { spring: { stiffness: 700, damping: 9 }, precision: 0.01 }

/** The life of one orb: moods, pulses, glances, blinks and tricks, as numbers. It knows nothing of the page. */
export class OrbMotion {
  isPetted = false
  /**
   * Stronger than everything else that decides on joy, even a trick that wants open eyes.
   */
  isBeaming = false
  mood: OrbMood

  private clock: number
  private spinAngle: number
  private spin = 25
  private hue = 0
  private saturation = 1
  private scale = 1
  private drain = 0
  /**
   * The weight of each movement used so far. The weights add up to 1, because each step takes from
   * the old ones what it gives to the current one.
   */
  private readonly moves = new Map<OrbMove, number>([['breathe', 1]])
  /**
   * The lids start closed, so a new orb opens its eyes over the first frames.
   */
  private readonly eyes = { x: 0, y: 0, open: 0, size: 1, happy: 0 }
  private readonly pop: SpringBody = { value: 1, target: 1, velocity: 0 }
  private readonly shaking: SpringBody = { value: 0, target: 0, velocity: 0 }

  private readonly tricks = new TrickChoice()
  private trick: { kind: Trick; start: number; duration: number } | undefined
  private happyUntil = 0
  private readonly blinking: Blinking
  /** Left alone, its time runs slower until it stands still. */
  private pace = 1
  private aloneFrom = Number.POSITIVE_INFINITY
  /**
   * True at the start, so that the first frame sets a real deadline in place of infinity.
   */
  private stirred = true

  constructor(mood: OrbMood, random: () => number = Math.random) {
    this.mood = mood
    this.clock = random() * 100
    this.spinAngle = random() * 360
    this.blinking = new Blinking(random)
  }

  presence(): OrbPresence {
    const { clock, spinAngle, spin, hue, saturation, scale, eyes } = this
    // The eyes are copied because later frames change that object in place.
    return { clock, spinAngle, spin, hue, saturation, scale, eyes: { ...eyes } }
  }

  /** Goes on where another orb was. */
  goOnFrom({ eyes, ...presence }: Partial<OrbPresence>): void {
    // Fields left out of the presence keep their value. Mood, springs and a running trick are not
    // handed over.
    Object.assign(this, presence)
    Object.assign(this.eyes, eyes)
  }

  /** Something happened that is worth staying awake for. */
  stir(): void {
    this.stirred = true
  }

  kick(impulse: number): void {
    this.pop.velocity += impulse
    this.stir()
  }

  /** A pulse of at least this strength. */
  pulse(velocity: number): void {
    // Tops up the speed and does not add to it: at a speed of 2 a pulse of 5 adds 3, at 6 it adds
    // nothing. Quick repeats therefore cannot pile up.
    this.kick(Math.max(0, velocity - this.pop.velocity))
  }

  changeMood(mood: OrbMood): void {
    this.mood = mood
    if (mood !== 'streaming') this.pulse(3)
    this.stir()
  }

  fail(): void {
    this.shake(-220)
    this.drain = 1
  }

  react(kind: 'love' | 'oops'): void {
    if (kind === 'love') this.kick(4)
    else this.shake(-90)
  }

  click(now: number, timeScale: number): Trick {
    // A negative kick makes the orb shrink first and then spring back.
    this.kick(-3)
    const kind = this.tricks.next(now)
    // A slower time scale stretches the trick: a flip of 720 ms takes 1440 ms at 0.5.
    this.trick = { kind, start: now, duration: TRICK_TIMES[kind] / timeScale }
    return kind
  }

  /** Nothing of the orb moves any more, and nothing will by itself. */
  isResting(now: number): boolean {
    // The stirred flag counts here because a stir since the last frame has not reached the pace
    // yet. The exact comparisons with 0 work because keepPace and settle snap their values.
    return this.pace === 0 && !this.stirred && !this.trick && now >= this.happyUntil && !this.blinking.isBlinking(now)
      && this.pop.velocity === 0 && this.shaking.velocity === 0
  }

  /** `elapsed` is the time since the last frame in seconds, `now` the page's clock in milliseconds. */
  advance(elapsed: number, now: number, timeScale: number, surroundings: OrbSurroundings): OrbFrame {
    const seconds = Math.min(LONGEST_FRAME, elapsed) * timeScale
    // Shares of the remaining way for this frame. The exponential makes them independent of the
    // frame rate: two frames of 8 ms go as far as one of 16. At 16 ms slow is about 0.05 and quick
    // about 0.13.
    const slow = 1 - Math.exp(-3.2 * seconds)
    const quick = 1 - Math.exp(-9 * seconds)
    this.keepPace(now, slow)

    // Only the clock and the turning colours slow down with the pace. Springs, fading and easing
    // use the full seconds, so they can still finish while the orb falls asleep.
    const lived = seconds * this.pace
    this.clock += lived
    this.colour(lived, slow)
    this.drain *= Math.exp(-3 * seconds)
    settle(this.pop, POP, seconds)
    settle(this.shaking, SHAKE, seconds)

    const body = this.moveBody(slow)
    // Must come before the eyes: the pose can direct the gaze, and a flip that ends here sets
    // happyUntil, which moveEyes reads in the same frame.
    const pose = this.trickNow(now, timeScale)
    this.moveEyes(quick, now, pose, surroundings)
    const blink = this.eyes.happy > 0.5 ? this.openWhileHappy(elapsed) : this.blinking.openness(now)
    const open = this.eyes.happy > 0.5 ? 1 : this.eyes.open * blink

    // The shake moves the body sideways only. A full drain leaves a quarter of the saturation, and
    // a wink closes just the right lid.
    return {
      x: body.x + this.shaking.value + (pose?.x ?? 0),
      y: body.y + (pose?.y ?? 0),
      turn: pose?.turn ?? 0,
      scale: this.scale + body.scale,
      pop: this.pop.value,
      spinAngle: this.spinAngle,
      hue: this.hue,
      saturation: this.saturation * (1 - 0.75 * this.drain),
      look: { x: this.eyes.x, y: this.eyes.y },
      eyeSize: this.eyes.size,
      lids: [open, open * (1 - (pose?.wink ?? 0))],
      happy: this.eyes.happy,
    }
  }

  private shake(impulse: number) {
    this.shaking.velocity += impulse
    this.stir()
  }

  private keepPace(now: number, slow: number) {
    // In a busy mood the deadline moves along with each frame, so it is never reached.
    if (this.stirred || !QUIET_MOODS.includes(this.mood)) this.aloneFrom = now + ALONE_AFTER
    this.stirred = false
    const isAlone = now >= this.aloneFrom
    this.pace += ((isAlone ? 0 : 1) - this.pace) * slow
    // Easing alone would only come near 0, and isResting asks for exactly 0. The snap comes about
    // 1.4 seconds after the deadline.
    if (isAlone && this.pace < 0.01) this.pace = 0
  }

  /**
   * Without a hue the colours run round at 150 degrees a second. With one, the difference is
   * brought into the range from -180 to 180: from 350 to 15 it is +25, not -335.
   */
  private colour(lived: number, slow: number) {
    const { spin, hue, saturation, scale } = ORB_MOODS[this.mood]
    this.spin += (spin - this.spin) * slow
    this.saturation += (saturation - this.saturation) * slow
    this.scale += (scale - this.scale) * slow
    this.spinAngle = (this.spinAngle + this.spin * lived) % 360
    // The shorter way round.
    if (hue === undefined) this.hue = (this.hue + 150 * lived) % 360
    else this.hue += (((((hue - this.hue) % 360) + 540) % 360) - 180) * slow
  }

  private moveBody(slow: number) {
    const { move } = ORB_MOODS[this.mood]
    // A new movement fades in from 0 while the others fade out, so the body does not jump. Old
    // entries stay in the map, and a movement that returns goes on from what is left of its
    // weight.
    if (!this.moves.has(move)) this.moves.set(move, 0)
    const sum = { x: 0, y: 0, scale: 0 }
    for (const [name, before] of this.moves) {
      const weight = before + ((name === move ? 1 : 0) - before) * slow
      this.moves.set(name, weight)
      if (weight < 0.001) continue
      const { x, y, scale } = ORB_MOVES[name](this.clock)
      sum.x += x * weight
      sum.y += y * weight
      sum.scale += scale * weight
    }
    return sum
  }

  private trickNow(now: number, timeScale: number): TrickPose | undefined {
    if (!this.trick) return undefined
    const { kind, start, duration } = this.trick
    // A click may carry a later time than this frame, hence the lower bound of 0.
    const progress = Math.max(0, now - start) / duration
    if (progress < 1) return trickPose(kind, progress, this.clock)
    this.trick = undefined
    if (kind === 'flip') this.happyUntil = now + 700 / timeScale
    return undefined
  }

  private moveEyes(quick: number, now: number, trick: TrickPose | undefined, { reaction, lookAt }: OrbSurroundings) {
    // A fresh object on each call, so the overrides below may write into it. Petting comes before
    // a reaction, and a reaction before a point to look at.
    const target: EyePose = eyePoseForMood(this.mood, this.clock)
    let isHappy = now < this.happyUntil
    if (this.isPetted) {
      isHappy = true
      Object.assign(target, { x: 0, y: 0 })
    } else if (reaction === 'love') {
      isHappy = true
    } else if (reaction === 'oops') {
      Object.assign(target, { x: -1.5, y: 3, open: 0.5 })
    } else if (lookAt) {
      // Near points move the eyes most: 160 pixels to the side already give about 3 of the
      // possible 4.
      Object.assign(target, { x: 4 * Math.tanh(lookAt.x / 160), y: 3.5 * Math.tanh(lookAt.y / 160) })
    }
    Object.assign(target, trick?.look)
    // The ?? lets a trick's false win over petting; with || a wink under the pointer would stay
    // hidden behind joy.
    isHappy = this.isBeaming || (trick?.isHappy ?? isHappy)

    const { eyes } = this
    eyes.x = clamp(eyes.x + (target.x - eyes.x) * quick, 4.5)
    eyes.y = clamp(eyes.y + (target.y - eyes.y) * quick, 4)
    eyes.open += (target.open - eyes.open) * quick
    eyes.size += (target.size - eyes.size) * quick
    eyes.happy += ((isHappy ? 1 : 0) - eyes.happy) * quick
  }

  private openWhileHappy(elapsed: number): number {
    // Pushes the blinking on by the real time of the frame, uncapped, because blinks are timed by
    // the page's clock.
    this.blinking.wait(elapsed * 1000)
    return 1
  }
}

function settle(body: SpringBody, { spring, precision }: typeof POP, seconds: number) {
  if (body.velocity === 0 && body.value === body.target) return
  advanceSpring(body, spring, seconds)
  // Snapping ends the endless small swings and gives the exact zero speed that isResting looks
  // for.
  if (hasSettled(body, precision)) Object.assign(body, { value: body.target, velocity: 0 })
}

function clamp(value: number, limit: number): number {
  return Math.max(-limit, Math.min(limit, value))
}
