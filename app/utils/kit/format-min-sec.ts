/** 65 → 1:05, 3725 → 62:05. */
export function formatMinSec(seconds: number): string {
  // Rounding before the split makes 59.5 into 1:00, not 0:60.
  const whole = Math.max(0, Math.round(seconds))
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}
