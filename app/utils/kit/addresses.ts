const WEB = ['http:', 'https:']
const OUTSIDE = [...WEB, 'mailto:', 'tel:']

/** Opens in the system's browser or mail program, not in the app's window. */
export function isOutsideAddress(address: string, page: string): boolean {
  const url = URL.parse(address, page)
  // Not by `origin`: it is "null" for schemes of one's own, and for `mailto:` too.
  const { protocol, host } = new URL(page)
  return url !== null && OUTSIDE.includes(url.protocol) && (url.protocol !== protocol || url.host !== host)
}

export function isWebAddress(address: string, page: string): boolean {
  return WEB.includes(URL.parse(address, page)?.protocol ?? '')
}

/** A path of this app. A second slash, also written as a backslash, would name another site. */
export function isOwnPath(path: unknown): path is string {
  return typeof path === 'string' && /^\/(?![/\\])/.test(path)
}

/** Name of the file behind an address; percent signs that encode nothing stay as they are. */
export function fileNameOf(address: string): string {
  const name = new URL(address).pathname.split('/').pop() ?? ''
  try {
    return decodeURIComponent(name) || 'file'
  } catch {
    return name
  }
}

/** A link to a path of this page that works outside of it. */
export function absoluteUrl(path: string): string {
  return window.location.origin + path
}
