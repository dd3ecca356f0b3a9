/**
 * Simulates a firework show and paints it on a canvas. The caller runs `advance` and then `draw`
 * for each frame, until `advance` returns false. Rockets climb to a height chosen at launch and
 * are replaced there by a ring of sparks, which slow down, sink and fade. Speeds and heights are
 * fractions of the canvas height, so the show keeps its proportions at other sizes.
 */
const COLOURS = ['#ff6b6b', '#ffd166', '#06d6a0', '#4cc9f0', '#f72585', '#b5179e', '#fff1a8', '#a0e7e5']
/**
 * In seconds. After a stalled frame the pieces move on by at most this much instead of leaping.
 */
const LONGEST_FRAME = 0.05
/** The last rockets have burst by the end. */
const LAST_LAUNCH = 2200

interface Rocket { x: number; y: number; speed: number; burstAt: number; colour: string }
interface Spark { x: number; y: number; vx: number; vy: number; radius: number; life: number; colour: string }

/**
 * `duration` and `gap` are in milliseconds; `pairs` is the chance that a second rocket starts with
 * the first, so 0 means single rockets.
 */
export interface Show { duration: number; gap: number; pairs: number }
export const NEW_YEAR_SHOW: Show = { duration: 7200, gap: 380, pairs: 0.4 }
export const OLD_NEW_YEAR_SHOW: Show = { duration: 5600, gap: 700, pairs: 0 }

/** Rockets and sparks on a canvas of this many device pixels. */
export class Fireworks {
  private rockets: Rocket[] = []
  private sparks: Spark[] = []
  private nextLaunch = 0
  private readonly show: Show
  private readonly width: number
  private readonly height: number
  private readonly ratio: number
  private readonly random: () => number

  /**
   * `random` must return values from 0 up to but not including 1, as Math.random does; a 1 would
   * pick a colour past the end of the list.
   */
  constructor(show: Show, width: number, height: number, ratio: number, random = Math.random) {
    this.show = show
    this.width = width
    this.height = height
    this.ratio = ratio
    this.random = random
  }

  /** `since` is the time since the last frame in seconds, `elapsed` since the start in milliseconds. False when all is dark. */
  advance(since: number, elapsed: number): boolean {
    const seconds = Math.min(LONGEST_FRAME, since)
    // The New Year show launches only before 7200 - 2200 = 5000 ms. The next launch follows after
    // 380 to 800 ms.
    if (elapsed < this.show.duration - LAST_LAUNCH && elapsed >= this.nextLaunch) {
      this.launch()
      if (this.random() < this.show.pairs) this.launch()
      this.nextLaunch = elapsed + this.show.gap + this.random() * 420
    }
    // Rockets go before sparks because a burst adds to `this.sparks`. Those sparks are then in the
    // list when it is filtered and move in the same frame.
    this.rockets = this.rockets.filter((rocket) => {
      rocket.y -= rocket.speed * seconds
      rocket.speed *= 0.985
      if (rocket.y > rocket.burstAt) return true
      this.burst(rocket)
      return false
    })
    this.sparks = this.sparks.filter((spark) => {
      spark.vx *= 0.975
      spark.vy = spark.vy * 0.975 + 0.18 * this.height * seconds
      spark.x += spark.vx * seconds
      spark.y += spark.vy * seconds
      // A spark lives for about 1.8 seconds, 1 / 0.55.
      spark.life -= 0.55 * seconds
      return spark.life > 0
    })
    return elapsed < this.show.duration || this.sparks.length > 0
  }

  draw(canvas: CanvasRenderingContext2D): void {
    // What was drawn fades behind what flies.
    canvas.globalCompositeOperation = 'destination-out'
    canvas.globalAlpha = 1
    // Each call takes away 22% of what is on the canvas and leaves it transparent, so that trails
    // fade without a dark ground hiding the page.
    canvas.fillStyle = 'rgba(0,0,0,0.22)'
    canvas.fillRect(0, 0, this.width, this.height)
    canvas.globalCompositeOperation = 'lighter'
    for (const { x, y, colour } of this.rockets) dot(canvas, x, y, 2.2 * this.ratio, colour)
    for (const { x, y, radius, colour, life } of this.sparks) {
      // `advance` has dropped sparks without life. A canvas ignores a negative alpha and would
      // keep that of the spark before.
      canvas.globalAlpha = life
      dot(canvas, x, y, radius, colour)
    }
    canvas.globalAlpha = 1
  }

  private launch() {
    this.rockets.push({
      x: this.width * (0.15 + this.random() * 0.7),
      y: this.height,
      speed: this.height * (0.9 + this.random() * 0.35),
      burstAt: this.height * (0.18 + this.random() * 0.3),
      colour: this.colour(),
    })
  }

  private burst({ x, y, colour }: Rocket) {
    const count = 70 + Math.floor(this.random() * 40)
    const speed = this.height * (0.22 + this.random() * 0.14)
    const second = this.random() < 0.35 ? this.colour() : colour
    for (let index = 0; index < count; index++) {
      // Even steps round the circle with a little jitter; the differing speeds below fill the ring
      // into a ball.
      const angle = (index / count) * 2 * Math.PI + this.random() * 0.08
      const own = speed * (0.55 + this.random() * 0.45)
      const radius = this.ratio * (1.4 + this.random() * 1.4)
      this.sparks.push({ x, y, vx: Math.cos(angle) * own, vy: Math.sin(angle) * own, radius, life: 1, colour: index % 2 ? colour : second })
    }
  }

  private colour(): string {
    return COLOURS[Math.floor(this.random() * COLOURS.length)]!
  }
}

function dot(canvas: CanvasRenderingContext2D, x: number, y: number, radius: number, colour: string) {
  canvas.fillStyle = colour
  canvas.beginPath()
  canvas.arc(x, y, radius, 0, 2 * Math.PI)
  canvas.fill()
}
