import { setImmediate } from 'node:timers/promises'

const LONGEST_STRETCH_MS = 20

/** For long work on the event loop: now and then everything else has its turn. */
export class Breath {
  private last = performance.now()

  /** Ask this often and wait only when it says so: waiting each time would cost more than the work. */
  get isDue(): boolean {
    return performance.now() - this.last > LONGEST_STRETCH_MS
  }

  async take(): Promise<void> {
    await setImmediate()
    this.last = performance.now()
  }
}
