import type { IncomingHttpHeaders } from 'node:http'
import { kept } from './area.ts'
import type { Service } from './service.ts'

/** The token of the seeded account. The number before the bar is the id of its sign-in. */
export const SEED_TOKEN = '1|vesk-local-account'

/** Tokens that are signed in. */
export const tokens = kept(() => new Set([SEED_TOKEN]))

export function signedIn(service: Service, headers: IncomingHttpHeaders): boolean {
  return tokens(service).has(tokenOf(headers))
}

export function tokenOf(headers: IncomingHttpHeaders): string {
  return headers.authorization?.replace(/^Bearer /, '') ?? ''
}
