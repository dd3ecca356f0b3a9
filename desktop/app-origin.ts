export const SCHEME = 'app'
export const HOST = 'vesk'
export const APP_ORIGIN = `${SCHEME}://${HOST}`
export const APP_URL = `${APP_ORIGIN}/`

/** In development the interface comes from a server that reloads it. */
export const DEV_SERVER = process.env.VESK_DEV_SERVER?.trim() ?? ''
const trustedOrigin = originOf(DEV_SERVER) ?? APP_ORIGIN

/** `URL.origin` is "null" for a private scheme, so the origin is put together here. */
export function originOf(url: string): string | null {
  const parsed = URL.parse(url)
  return parsed?.host ? `${parsed.protocol}//${parsed.host}` : null
}

export function isAppOrigin(url: string): boolean {
  return originOf(url) === trustedOrigin
}

/** Path, query and fragment of an address inside the app, else null. */
export function internalPath(url: string): string | null {
  if (!isAppOrigin(url)) return null
  const { pathname, search, hash } = new URL(url)
  return pathname + search + hash
}
