const SAFE_SCHEMES = new Set(['http:', 'https:', 'mailto:', 'tel:'])
const CHAT_PATH = /^\/chat\/[0-9a-f-]{36}\/?$/i

/** Answers can repeat hostile pages: only web, mail and phone addresses and the app's own paths are followed. */
export function isSafeLink(url: string): boolean {
  if (/^\/(?![/\\])/.test(url)) return true
  return URL.canParse(url) && SAFE_SCHEMES.has(new URL(url).protocol)
}

export function isSafeImage(url: string): boolean {
  return isSafeLink(url) && !/^(mailto|tel):/i.test(url)
}

/** The path of a chat of this app that the address leads to. */
export function chatPathOf(url: string, origin: string): string | undefined {
  if (!URL.canParse(url, origin)) return undefined
  const address = new URL(url, origin)
  const own = new URL(origin)
  const isOwn = address.protocol === own.protocol && address.host === own.host
  return isOwn && CHAT_PATH.test(address.pathname) ? address.pathname : undefined
}
