import { randomBytes } from 'node:crypto'

/** Without I, L, O and U; its characters rise, so ids sort by their time. */
export const ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ'

/** 26 characters: the time in ms, then chance. */
export function ulid(): string {
  let time = ''
  for (let rest = Date.now(); time.length < 10; rest = Math.floor(rest / 32)) time = ALPHABET[rest % 32] + time
  return time + Array.from(randomBytes(16), (byte) => ALPHABET[byte % 32]).join('')
}
