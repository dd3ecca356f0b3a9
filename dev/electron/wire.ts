/** Only text crosses between page and host, and a single piece of it must stay below what the pipe takes. */
const PIECE_LENGTH = 16 * 1024 * 1024

export type Post = (piece: string) => void

/** Sends a value, bytes within it as Base64, in as many pieces as it takes. */
export function sendValue(post: Post, id: number, value: unknown): void {
  const text = JSON.stringify(pack(value)) ?? 'null'
  const count = Math.ceil(text.length / PIECE_LENGTH)
  for (let index = 0; index < count; index++) {
    post(`${id}:${index + 1 === count ? 'end' : 'more'}:${text.slice(index * PIECE_LENGTH, (index + 1) * PIECE_LENGTH)}`)
  }
}

/** Puts pieces together again and hands over each whole value. */
export function receiveValues(onValue: (value: never) => void): Post {
  const unfinished = new Map<string, string>()
  return (piece) => {
    const [, id, mark] = /^(\d+):(end|more):/.exec(piece) ?? []
    if (!id || !mark) return
    const text = (unfinished.get(id) ?? '') + piece.slice(id.length + mark.length + 2)
    if (mark === 'more') {
      unfinished.set(id, text)
      return
    }
    unfinished.delete(id)
    onValue(unpack(JSON.parse(text)) as never)
  }
}

/** JSON knows neither bytes nor `undefined` nor errors; a list with a mark in front stands for them. */
function pack(value: unknown): unknown {
  if (value === undefined) return ['undefined']
  if (value instanceof ArrayBuffer) return ['buffer', toBase64(new Uint8Array(value))]
  if (ArrayBuffer.isView(value)) return ['bytes', toBase64(new Uint8Array(value.buffer, value.byteOffset, value.byteLength))]
  if (value instanceof Error) return ['error', value.message]
  if (value instanceof Date) return ['date', value.getTime()]
  if (Array.isArray(value)) return ['list', ...value.map(pack)]
  if (typeof value === 'function' || typeof value === 'symbol') throw new Error('An object could not be cloned.')
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, pack(item)]))
}

function unpack(value: unknown): unknown {
  if (Array.isArray(value)) {
    const [mark, ...items] = value
    if (mark === 'undefined') return undefined
    if (mark === 'buffer') return fromBase64(items[0]).buffer
    if (mark === 'bytes') return fromBase64(items[0])
    if (mark === 'error') return new Error(items[0])
    if (mark === 'date') return new Date(items[0])
    return items.map(unpack)
  }
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, unpack(item)]))
}

// A page has no buffers, the project's Node no Base64 of its own for bytes.
function toBase64(bytes: Uint8Array): string {
  if (typeof Buffer === 'undefined') return bytes.toBase64()
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')
}

function fromBase64(text: string): Uint8Array {
  return typeof Buffer === 'undefined' ? Uint8Array.fromBase64(text) : new Uint8Array(Buffer.from(text, 'base64'))
}
