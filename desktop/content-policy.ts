import { createHash } from 'node:crypto'

/**
 * For the interface. HTML previews and mini-apps run in frames that inherit this policy, so it can't be tighter than
 * a web page needs; the frames' own sandbox and policy hold those.
 */
export const INTERFACE_POLICY = [
  `script-src 'self' 'unsafe-inline' 'wasm-unsafe-eval' https: blob:`,
  `object-src 'none'`,
  `base-uri 'self'`,
].join('; ')

/** For a page that is one file: nothing runs and nothing loads but the style and script written in it. */
export function ownInlineOnly(html: string): string {
  return [`default-src 'none'`, `style-src ${hashesOf(html, 'style')}`, `script-src ${hashesOf(html, 'script')}`, `base-uri 'none'`].join('; ')
}

function hashesOf(html: string, element: string): string {
  const texts = [...html.matchAll(new RegExp(`<${element}>(.*?)</${element}>`, 'gs'))].map(([, text]) => text!)
  return texts.map((text) => `'sha256-${createHash('sha256').update(text).digest('base64')}'`).join(' ') || `'none'`
}
