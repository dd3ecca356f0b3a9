/**
 * Gives each mood its steady look, its body movement and its gaze. A mood picks a row of target
 * numbers; the row names a movement, and that movement turns clock seconds into an offset. The
 * gaze is worked out from the mood and the same clock. These functions keep no state, so the
 * caller must do the blending when a mood changes.
 */
export type OrbMood =
  | 'idle' | 'streaming' | 'thinking' | 'search' | 'read' | 'document' | 'code' | 'shell' | 'browser'
  | 'app' | 'files' | 'write' | 'image' | 'video' | 'ask' | 'retry' | 'sad'

export type OrbMove = 'still' | 'breathe' | 'orbit' | 'glance' | 'buzz' | 'tap' | 'type' | 'bob' | 'swell' | 'hop' | 'droop'

export interface MoodLook {
  /** Degrees in a second. */
  spin: number
  /** Degrees; without one the colours go round. */
  hue?: number
  saturation: number
  scale: number
  move: OrbMove
}

const mood = (spin: number, hue: number | undefined, saturation: number, scale: number, move: OrbMove): MoodLook => ({ spin, hue, saturation, scale, move })

export const ORB_MOODS: Record<OrbMood, MoodLook> = {
  idle: mood(25, 0, 1, 1, 'breathe'),
  streaming: mood(70, 0, 1.1, 1, 'breathe'),
  thinking: mood(150, -50, 1.15, 1.04, 'orbit'),
  search: mood(240, 165, 1.2, 1.04, 'glance'),
  read: mood(190, 140, 1.15, 1.02, 'glance'),
  document: mood(170, -20, 1.1, 1.02, 'glance'),
  code: mood(420, 215, 1.25, 1.03, 'buzz'),
  shell: mood(300, 195, 1.1, 1.02, 'type'),
  browser: mood(200, 105, 1.15, 1.02, 'tap'),
  app: mood(200, 235, 1.15, 1.03, 'tap'),
  files: mood(140, 35, 1.15, 1.02, 'bob'),
  write: mood(130, 25, 1.2, 1.02, 'bob'),
  image: mood(280, undefined, 1.35, 1.12, 'swell'),
  video: mood(300, undefined, 1.35, 1.12, 'swell'),
  ask: mood(60, 15, 1.3, 1.08, 'hop'),
  retry: mood(200, 0, 0.55, 0.98, 'orbit'),
  sad: mood(8, 0, 0.3, 0.92, 'droop'),
}

/** Pixels, and what is added to the scale. */
export interface MoveOffset { x: number; y: number; scale: number }

const { abs, cos, max, PI, sin, tanh } = Math
const offset = (x: number, y: number, scale = 0): MoveOffset => ({ x, y, scale })

/** How the body moves, by the orb's own clock in seconds. */
export const ORB_MOVES: Record<OrbMove, (t: number) => MoveOffset> = {
  still: () => offset(0, 0),
  breathe: (t) => offset(0, 0, 0.025 * sin(1.8 * t)),
  orbit: (t) => offset(1.6 * cos(2.4 * t), 1.4 * sin(2.4 * t)),
  // The tanh flattens the sine, so the body stays near 3 pixels to one side and then swaps
  // quickly: at the crest 3 * tanh(3.2) is about 2.99. The gaze of search, read and document uses
  // the same inner term, which keeps eyes and body turning together.
  glance: (t) => offset(3 * tanh(3.2 * sin(1.9 * t)), -0.6),
  buzz: (t) => offset(0.55 * sin(53 * t), 0.55 * cos(47 * t), 0.015 * sin(9 * t)),
  tap: (t) => {
    // Cutting off the negative half comes first, since an even power would turn it into a second
    // press. The power makes each press short.
    const press = max(0, sin(6.5 * t)) ** 8
    return offset(0, 2.6 * press, -0.05 * press)
  },
  type: (t) => {
    const stroke = max(0, sin(17 * t)) ** 6 * (0.6 + 0.4 * sin(3.1 * t))
    return offset(0.4 * sin(2.2 * t), 1.2 * stroke, -0.025 * stroke)
  },
  bob: (t) => offset(0, 1.3 * sin(7.5 * t)),
  swell: (t) => offset(0, 0, 0.06 * sin(3.4 * t)),
  hop: (t) => {
    // A cycle lasts about 0.91 seconds. The first 36% runs the sine through a full turn, and abs
    // makes two hops of it; the rest of the cycle stays on the ground.
    const phase = (1.1 * t) % 1
    const height = phase < 0.36 ? abs(sin((phase / 0.36) * 2 * PI)) : 0
    return offset(0, -2.4 * height, 0.03 * height)
  },
  droop: (t) => offset(0, 1.6, 0.015 * sin(1.1 * t)),
}

export interface EyePose {
  /** Where the eyes look, in units of the face. */
  x: number
  y: number
  /** How far the lids are open. */
  open: number
  size: number
}

const pose = (x: number, y: number, open = 1, size = 1): EyePose => ({ x, y, open, size })

export function eyePoseForMood(mood: OrbMood, t: number): EyePose {
  switch (mood) {
    case 'streaming': return pose(1.5, 2)
    case 'thinking': return pose(2.6 * tanh(2 * sin(0.8 * t)), -3, 0.92)
    case 'search': case 'read': case 'document': return pose(4 * tanh(3.2 * sin(1.9 * t)), -0.5)
    case 'code': return pose(1.5 * sin(0.7 * t), 2, 0.62)
    // Sweeps from -2.5 to 2.5 in about 1.1 seconds, then jumps back to the left.
    case 'shell': return pose(-2.5 + 5 * ((0.9 * t) % 1), 3, 0.78)
    case 'browser': return pose(sin(1.3 * t), 3, 0.9)
    case 'files': case 'write': return pose(-2 + 4 * ((0.55 * t) % 1), 2.5, 0.88)
    case 'image': case 'video': return pose(0, -1, 1, 1.18)
    case 'ask': return pose(0, -2.5, 1, 1.25)
    case 'retry': return pose(3 * sin(5 * t), 0, 0.85, 0.95)
    case 'sad': return pose(-0.5, 3, 0.5, 0.92)
    // Idle and app look straight ahead.
    default: return pose(0, 0)
  }
}
