/** A longer wait would be none at all. */
export const LONGEST_TIMER_MS = 2 ** 31 - 1
