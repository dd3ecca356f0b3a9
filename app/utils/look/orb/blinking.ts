export const BLINK_TIME = 150
const SECOND_BLINK_AFTER = 90

/** When the eyes close: now and then, sometimes twice. Times are in milliseconds. */
export class Blinking {
  private start: number | undefined
  private isSecond = false
  private readonly random: () => number

  constructor(random: () => number) {
    this.random = random
  }

  /** How far the lids are open, from 1 to 0. */
  openness(now: number): number {
    this.start ??= now + 1200 + this.random() * 2000
    if (now < this.start) return 1
    const progress = (now - this.start) / BLINK_TIME
    if (progress < 1) return 1 - Math.sin(Math.PI * progress)
    this.isSecond = !this.isSecond && this.random() < 0.25
    this.start = now + (this.isSecond ? SECOND_BLINK_AFTER : this.pause())
    return 1
  }

  /** Happy eyes don't blink: the next blink waits as long as they are. */
  wait(time: number): void {
    if (this.start !== undefined) this.start += time
  }

  pause(): number {
    return 2500 + this.random() * 3000
  }

  isBlinking(now: number): boolean {
    return this.start !== undefined && (now >= this.start || this.isSecond)
  }
}
