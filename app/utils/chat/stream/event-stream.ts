import type { Clock } from '~/utils/chat/stream/clock'

/** A stream that says nothing for so long is dead, whatever the network believes. */
const IDLE_MS = 45_000

/**
 * Reads a reply's events until the body ends, the connection breaks, nothing comes any more or the signal says stop.
 * After the signal not a single event gets through, also none of the piece that was just being read.
 */
export async function readStream(response: Response, onEvent: (name: string, data: string) => void, signal: AbortSignal, clock: Clock): Promise<void> {
  if (!response.body || signal.aborted) return void response.body?.cancel().catch(() => {})
  const reader = response.body.getReader()
  const cancel = () => void reader.cancel().catch(() => {})
  const done = new AbortController()
  let heardAt = clock.now()
  const watch = async () => {
    while (!done.signal.aborted) {
      const left = heardAt + IDLE_MS - clock.now()
      if (left <= 0) return cancel()
      await clock.sleep(left, done.signal)
    }
  }

  const decoder = new TextDecoder()
  const push = createSseParser((name, data) => { if (!signal.aborted) onEvent(name, data) })
  signal.addEventListener('abort', cancel, { once: true })
  void watch()
  try {
    for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
      heardAt = clock.now()
      push(decoder.decode(piece.value, { stream: true }))
    }
  } finally {
    done.abort()
    signal.removeEventListener('abort', cancel)
  }
}

/**
 * Takes the text of an event stream in any pieces and tells each whole event. The chat service's dialect:
 * values are trimmed, an event without a name means nothing, and only `event:` and `data:` count.
 */
export function createSseParser(onEvent: (name: string, data: string) => void): (text: string) => void {
  let rest = ''
  let name = ''
  let data: string[] = []

  const takeLine = (line: string) => {
    if (line.startsWith('event:')) name = line.slice('event:'.length).trim()
    else if (line.startsWith('data:')) data.push(line.slice('data:'.length).trim())
    else if (!line) endEvent()
  }
  const endEvent = () => {
    const [endedName, endedData] = [name, data]
    if (name && !data.length) return
    name = ''
    data = []
    if (endedName) onEvent(endedName, endedData.join('\n'))
  }

  return (text) => {
    // Only the new piece is searched: a snapshot is one line that comes in hundreds of pieces.
    let start = 0
    for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', start)) {
      const line = rest + text.slice(start, end)
      rest = ''
      start = end + 1
      takeLine(line.endsWith('\r') ? line.slice(0, -1) : line)
    }
    rest += text.slice(start)
  }
}
