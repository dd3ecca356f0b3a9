export type Trick = 'flip' | 'wink' | 'giggle' | 'dizzy'

const TURNS: readonly Trick[] = ['flip', 'wink', 'giggle']
export const TRICK_TIMES: Record<Trick, number> = { flip: 720, wink: 950, giggle: 900, dizzy: 2200 }

const RUSH = 2200
const RUSH_CLICKS = 5

/** Which trick a click asks for: one after the other, and after many quick clicks the orb gets dizzy. */
export class TrickChoice {
  private clicks: number[] = []
  private turn = 0

  next(now: number): Trick {
    this.clicks = [...this.clicks.filter((time) => now - time <= RUSH), now]
    if (this.clicks.length < RUSH_CLICKS) return TURNS[this.turn++ % TURNS.length]!
    this.clicks = []
    return 'dizzy'
  }
}

/** What a trick does to the orb at one moment. */
export interface TrickPose {
  x: number
  y: number
  turn: number
  wink: number
  /** `false` where the trick is seen in the open eyes, also under the pointer that asked for it. */
  isHappy?: boolean
  look?: { x: number; y: number }
}

const { abs, cos, PI, sin } = Math
const STILL: TrickPose = { x: 0, y: 0, turn: 0, wink: 0 }

/** By its progress from 0 to 1 and the orb's clock in seconds. */
export function trickPose(trick: Trick, progress: number, t: number): TrickPose {
  switch (trick) {
    case 'flip': return { ...STILL, y: -10 * sin(PI * progress), turn: 360 * easeInOut(progress) }
    case 'wink': {
      const wink = progress < 0.2 ? progress / 0.2 : progress < 0.72 ? 1 : 1 - (progress - 0.72) / 0.28
      return { ...STILL, wink, turn: -9 * wink, isHappy: false }
    }
    case 'giggle': return { ...STILL, x: 1.3 * sin(45 * t) * (1 - progress), y: -1.2 * abs(sin(20 * t)) * (1 - progress), isHappy: true }
    case 'dizzy': {
      const strength = Math.min(1, (1 - progress) / 0.2)
      return { ...STILL, isHappy: false, turn: 12 * sin(5 * t) * strength, look: { x: 3.5 * cos(10 * t) * strength, y: 3 * sin(10 * t) * strength } }
    }
  }
}

export function easeInOut(share: number): number {
  return share < 0.5 ? 4 * share ** 3 : 1 - (2 - 2 * share) ** 3 / 2
}
