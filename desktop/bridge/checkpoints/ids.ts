import { fail } from '../errors.ts'

export const TURN_PREFIX = 'refs/vesk/turns/'
export const RESTORE_PREFIX = 'refs/vesk/restores/'
/** Too old to be offered, but older ones that are offered go on from what they know. */
export const PAST_PREFIX = 'refs/vesk/past/'

export function turnRef(chatId: string, turnId: string): string {
  return `${TURN_PREFIX}${segment(chatId)}/${segment(turnId)}`
}

/** The ref that an id of the tools names. */
export function refFor(id: string): string {
  const [kind, ...parts] = id.split(':')
  if (kind === 'turn' && parts.length === 2) return turnRef(parts[0]!, parts[1]!)
  if (kind === 'restore' && parts.length === 1) return RESTORE_PREFIX + segment(parts[0]!)
  return fail('not_found', 'Неизвестный снапшот')
}

export function idOf(ref: string): string | undefined {
  if (ref.startsWith(RESTORE_PREFIX)) return `restore:${ref.slice(RESTORE_PREFIX.length)}`
  const [chat, turn] = ref.startsWith(TURN_PREFIX) ? ref.slice(TURN_PREFIX.length).split('/') : []
  return chat && turn ? `turn:${chat}:${turn}` : undefined
}

/** Safe inside a ref: git refuses a name that ends in ".lock" or holds two dots. */
export function segment(id: string): string {
  return id.replace(/[^A-Za-z0-9._-]/g, '_').replace(/^\.+/, '_').slice(0, 100).replaceAll('..', '__').replace(/\.(lock)?$/, '_$1') || '_'
}

export function stampOf(createdAt: string): string {
  return createdAt.replace(/\D/g, '')
}
