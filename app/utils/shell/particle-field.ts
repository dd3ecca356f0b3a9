/**
 * Simulates moving particles and draws them on a canvas. A field keeps its particles, one pointer
 * and the live ripples; pointer calls only change that state, and `step` turns it into velocities
 * and positions. Drawing reads the field without changing it, so a frame is a step followed by a
 * draw. The size is fixed when the field is created: another size needs a new field.
 */
export interface ParticleColours { cool: string; warm: string; alpha: number; lineWidth: number }

export interface ParticleField {
  width: number
  height: number
  particles: Particle[]
  /** Moves everything on by `steps` frames of a sixtieth of a second; `time` in ms turns the stream. */
  step(time: number, steps: number): void
  movePointer(x: number, y: number): void
  press(x: number, y: number): void
  leave(): void
}

interface Particle { x: number; y: number; vx: number; vy: number; age: number; life: number; isWarm: boolean }

const REACH = 140
const RING = 36
const MARGIN = 10
const FADE = 40
const LONGEST_STROKE = 90
/**
 * Indexed by the band that `brightness` returns, dimmest first.
 */
const BRIGHTNESS = [0.15, 0.5, 1]

/** Particles that drift with a slow stream, follow the pointer and give way to ripples. */
export function createParticleField(width: number, height: number, isCalm: boolean): ParticleField {
  const speed = isCalm ? 0.35 : 1
  // The count grows with the area up to a cap: 800 by 600 gives 565 particles, or 218 when calm.
  const count = isCalm ? Math.min(700, Math.round(width * height / 2200)) : Math.min(2200, Math.round(width * height / 850))
  const particles = Array.from({ length: count }, () => spawn(width, height))
  const pointer = { x: 0, y: 0, vx: 0, vy: 0, activity: 0 }
  let ripples: { x: number; y: number; radius: number; strength: number }[] = []

  function step(time: number, steps: number) {
    // Ripples age before the particles move. A press of strength 3 falls below 0.05 after 162
    // frames, unless its ring has outgrown the field's diagonal earlier.
    ripples = ripples.filter((ripple) => {
      ripple.radius += 7 * steps * speed
      ripple.strength *= 0.975 ** steps
      return ripple.strength >= 0.05 && ripple.radius < Math.hypot(width, height)
    })
    for (const particle of particles) {
      drift(particle, time, steps)
      followPointer(particle, steps)
      giveWay(particle, steps)
      // Damping is raised to the power of `steps`, so one step of 2 slows a particle as much as
      // two steps of 1.
      particle.vx *= 0.955 ** steps
      particle.vy *= 0.955 ** steps
      particle.x += particle.vx * steps
      particle.y += particle.vy * steps
      particle.age += steps
      // Refills the same object, so the array and its length never change.
      if (particle.age > particle.life || isOutside(particle)) Object.assign(particle, spawn(width, height))
    }
    pointer.activity *= 0.97 ** steps
    pointer.vx *= 0.9 ** steps
    pointer.vy *= 0.9 ** steps
  }

  function drift(particle: Particle, time: number, steps: number) {
    const { x, y } = particle
    // A smooth function of place and time: neighbours get similar angles and flow together, and
    // the pattern shifts slowly.
    const stream = Math.sin(0.0021 * x + 0.00011 * time) * Math.cos(0.0026 * y - 0.00008 * time) + 0.6 * Math.sin(0.0011 * (x + y) + 0.00005 * time)
    const angle = stream * 1.6 * Math.PI
    particle.vx += Math.cos(angle) * 0.07 * steps * speed
    particle.vy += Math.sin(angle) * 0.07 * steps * speed
  }

  /** Swirls around the pointer and is dragged along. */
  function followPointer(particle: Particle, steps: number) {
    if (pointer.activity < 0.01) return
    const dx = particle.x - pointer.x
    const dy = particle.y - pointer.y
    const distance = Math.hypot(dx, dy)
    // A particle exactly under the pointer has no direction; dividing by zero would turn its
    // velocity into NaN for good.
    if (distance >= REACH || !distance) return
    const weight = (1 - distance / REACH) * pointer.activity * steps * speed
    // (-dy, dx) is at right angles to the line from the pointer, which makes the swirl; the second
    // term is the drag. Both fade with distance: at 70 of 140 the weight is halved.
    particle.vx += (-dy / distance * 0.35 + pointer.vx * 0.04) * weight
    particle.vy += (dx / distance * 0.35 + pointer.vy * 0.04) * weight
  }

  function giveWay(particle: Particle, steps: number) {
    for (const ripple of ripples) {
      const dx = particle.x - ripple.x
      const dy = particle.y - ripple.y
      const distance = Math.hypot(dx, dy)
      // Distance from the ring, not from its centre: only particles within 36 of the moving edge
      // are pushed, outwards on both sides of it.
      const off = Math.abs(distance - ripple.radius)
      if (off >= RING || !distance) continue
      const push = (1 - off / RING) * ripple.strength * 0.35 * steps
      particle.vx += dx / distance * push
      particle.vy += dy / distance * push
    }
  }

  function isOutside({ x, y }: Particle) {
    return x < -MARGIN || y < -MARGIN || x > width + MARGIN || y > height + MARGIN
  }

  function movePointer(x: number, y: number) {
    // The velocity needs the old position, so it is taken before that is overwritten. After a
    // pause or `leave` the old position is stale, and the jump from it would fling the particles.
    if (pointer.activity > 0.01) Object.assign(pointer, { vx: x - pointer.x, vy: y - pointer.y })
    Object.assign(pointer, { x, y, activity: 1 })
  }

  function press(x: number, y: number) {
    movePointer(x, y)
    ripples.push({ x, y, radius: 0, strength: isCalm ? 1.2 : 3 })
  }

  return { width, height, particles, step, movePointer, press, leave: () => { pointer.activity = 0 } }
}

/** Strokes of one colour and brightness are drawn at once: six paths instead of thousands. */
export function drawParticleField(context: CanvasRenderingContext2D, field: ParticleField, colours: ParticleColours): void {
  const { width, height, particles } = field
  const paths = BRIGHTNESS.map(() => ({ cool: new Path2D(), warm: new Path2D() }))
  for (const particle of particles) {
    const { x, y, vx, vy, isWarm } = particle
    // The tail covers seven frames of movement but at most 90 in length: at speed 20 it is cut to
    // 4.5 frames. The 1 avoids dividing by zero at rest.
    const tail = Math.min(7, LONGEST_STROKE / (Math.hypot(vx, vy) || 1))
    const path = paths[brightness(particle, width, height)]![isWarm ? 'warm' : 'cool']
    path.moveTo(x, y)
    path.lineTo(x - vx * tail, y - vy * tail)
  }

  context.clearRect(0, 0, width, height)
  context.lineCap = 'round'
  context.lineWidth = colours.lineWidth
  paths.forEach(({ cool, warm }, band) => {
    context.globalAlpha = BRIGHTNESS[band]! * colours.alpha
    context.strokeStyle = colours.cool
    context.stroke(cool)
    context.strokeStyle = colours.warm
    context.stroke(warm)
  })
}

/** Dim behind the text in the middle, and at both ends of a particle's life. */
function brightness({ x, y, age, life }: Particle, width: number, height: number): number {
  const distance = Math.hypot(x - width / 2, y - height / 2)
  const band = distance < 156 ? 0 : distance < 260 ? 1 : 2
  // Frames since birth or until death, whichever is nearer, over 40: at age 10 this is 0.25, band
  // 0; at 20 it is 0.5, band 1; from 27 on it no longer dims.
  const fade = Math.min(age, life - age) / FADE
  return Math.min(band, fade < 1 / 3 ? 0 : fade < 2 / 3 ? 1 : 2)
}

function spawn(width: number, height: number): Particle {
  // A life of 200 to 600 frames spreads out the deaths, though all the first particles are born
  // together.
  return { x: Math.random() * width, y: Math.random() * height, vx: 0, vy: 0, age: 0, life: 200 + Math.random() * 400, isWarm: Math.random() < 0.35 }
}
