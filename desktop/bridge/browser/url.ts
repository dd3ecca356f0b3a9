import { lookup } from 'node:dns/promises'
import { isIP } from 'node:net'
import { isLocalAddress, isLoopbackHostname } from '../../../code-protocol/browser.ts'
import { fail } from '../errors.ts'

/** The address, when the assistant may use it: any site with the user's approval, else only this computer and its network. */
export async function checkPageUrl(raw: string, approved: boolean, tool: string): Promise<URL> {
  const url = parsePageUrl(raw)
  if (approved) return url
  const isLocal = await isLocalUrl(url)
  if (isLocal === undefined) fail('not_found', `Адрес ${url.hostname} не разрешается в IP на этой машине`, { url: raw })
  if (!isLocal) {
    fail('policy_denied', 'Внешний сайт открывается только с разрешения пользователя на этот адрес', { tool, url: url.href, external: true })
  }
  return url
}

export function parsePageUrl(raw: string): URL {
  const url = URL.parse(raw)
  if (!url) fail('invalid_params', 'Некорректный адрес страницы', { url: raw })
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    fail('invalid_params', 'Браузер открывает только http:// и https://', { url: raw })
  }
  return url
}

/** Nothing when the name does not resolve. */
export async function isLocalUrl(url: URL): Promise<boolean | undefined> {
  const host = url.hostname.replace(/^\[|\]$/g, '')
  if (isLoopbackHostname(host)) return true
  if (isIP(host)) return isLocalAddress(host)
  try {
    const addresses = await lookup(host, { all: true, order: 'verbatim' })
    // One public address among private ones is enough to lead outside.
    return addresses.length > 0 && addresses.every(({ address }) => isLocalAddress(address))
  } catch {
    return undefined
  }
}
