const FIRST_MS = 1000
const LONGEST_MS = 30_000

/** Growing waits between attempts, each moved by chance, so that not all devices come back at once. */
export class Backoff {
  private attempt = 0

  next(): number {
    const raw = Math.min(LONGEST_MS, FIRST_MS * 2 ** this.attempt++)
    return Math.round(raw * (0.75 + 0.5 * Math.random()))
  }

  reset(): void {
    this.attempt = 0
  }
}
