export interface SpringParameters { stiffness: number; damping: number; mass?: number }

export interface SpringBody { value: number; target: number; velocity: number }

// Small steps keep stiff springs stable.
const STEP = 1 / 240

/** Moves the body as far as it gets in this time. */
export function advanceSpring(body: SpringBody, { stiffness, damping, mass = 1 }: SpringParameters, seconds: number): void {
  for (let left = seconds; left > 0; left -= STEP) {
    const step = Math.min(STEP, left)
    const force = -stiffness * (body.value - body.target) - damping * body.velocity
    body.velocity += force / mass * step
    body.value += body.velocity * step
  }
}

export function hasSettled({ value, target, velocity }: SpringBody, precision: number): boolean {
  return Math.abs(velocity) < 20 * precision && Math.abs(value - target) < precision
}
