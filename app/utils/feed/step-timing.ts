/** When a step ran, in milliseconds. Without a seen start it is 0, and no duration shows. */
export interface StepTiming { startedAt: number; endedAt?: number }

const REMEMBERED = 500

// What this page has seen itself, for steps whose times the service doesn't tell.
const begun = new Map<string, number>()
const finished = new Map<string, number>()

export function stepTiming(key: string, isStreaming: boolean, isFinished: boolean, record: { started_at?: string; ended_at?: string } = {}): StepTiming {
  const told = { startedAt: Date.parse(record.started_at ?? ''), endedAt: Date.parse(record.ended_at ?? '') }
  if (isFinished && !Number.isNaN(told.startedAt) && !Number.isNaN(told.endedAt)) return told

  if (isStreaming && !begun.has(key)) {
    begun.set(key, Date.now())
    if (begun.size > REMEMBERED) forgetOldest()
  }
  const startedAt = begun.get(key) ?? 0
  if (!isFinished) return { startedAt }
  if (startedAt && !finished.has(key)) finished.set(key, Date.now())
  return { startedAt, endedAt: finished.get(key) ?? startedAt }
}

function forgetOldest() {
  const [oldest] = begun.keys()
  begun.delete(oldest!)
  finished.delete(oldest!)
}
