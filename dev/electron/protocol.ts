/*
 * Lets pages use the host's private schemes by moving them to https addresses under `.invalid` and
 * back. `protocol.handle` fills the handler map, on which both translations and `answerPrivate`
 * depend: until a scheme is in it, its addresses pass through unchanged. `net` is separate from
 * that path and makes the host's own requests with Node, reading `file:` addresses from disk.
 */
import { readFile } from 'node:fs/promises'
import http from 'node:http'
import https from 'node:https'
import { extname } from 'node:path'
import { fileURLToPath } from 'node:url'
import type * as Electron from 'electron'
import { partOf } from './part.ts'

type Handler = (request: Request) => Response | Promise<Response>

const handlers = new Map<string, Handler>()

/**
 * Chromium opens no private scheme, so a page of `app://vesk/` lives at `https://vesk.app.invalid/`, where each of its
 * requests is caught. The host only ever sees the private address.
 */
export function toPageUrl(url: string): string {
  const [, scheme, host, rest] = /^([a-z-]+):\/\/([^/?#]*)(.*)$/s.exec(url) ?? []
  return scheme && handlers.has(scheme) ? `https://${host}.${scheme}.invalid${rest}` : url
}

export function toHostUrl(url: string): string {
  const [, host, scheme, rest] = /^https:\/\/([^/?#]+)\.([a-z-]+)\.invalid(.*)$/s.exec(url) ?? []
  return scheme && handlers.has(scheme) ? `${scheme}://${host}${rest}` : url
}

/** The host's answer for an address of a private scheme, else nothing. */
export async function answerPrivate(url: string, method: string): Promise<Response | undefined> {
  const hostUrl = toHostUrl(url)
  // With no handler for the scheme, the optional call also skips building the `Request`, and the
  // result is undefined.
  return handlers.get(hostUrl.slice(0, hostUrl.indexOf(':')))?.(new Request(hostUrl, { method }))
}

export const protocol = partOf<Electron.Protocol>('protocol', {
  registerSchemesAsPrivileged() {},
  handle(scheme, handler) { handlers.set(scheme, handler as unknown as Handler) },
})

const MEDIA_TYPES: Record<string, string> = {
  '.html': 'text/html', '.js': 'text/javascript', '.mjs': 'text/javascript', '.css': 'text/css', '.json': 'application/json',
  '.svg': 'image/svg+xml', '.png': 'image/png', '.jpg': 'image/jpeg', '.webp': 'image/webp', '.gif': 'image/gif', '.ico': 'image/x-icon',
  '.woff2': 'font/woff2', '.woff': 'font/woff', '.ttf': 'font/ttf', '.wasm': 'application/wasm', '.txt': 'text/plain', '.mp3': 'audio/mpeg',
}

export const net = partOf<Electron.Net>('net', {
  request: (options) => {
    const wanted = options as http.RequestOptions
    return (wanted.protocol === 'https:' ? https : http).request(wanted) as unknown as Electron.ClientRequest
  },
  async fetch(input, init) {
    const url = input instanceof Request ? input.url : input.toString()
    // Node's `fetch` doesn't read `file:` addresses, so those are read below and given a type by
    // their extension.
    if (!url.startsWith('file:')) return fetch(input as string, init as RequestInit)
    const body = await readFile(fileURLToPath(url))
    return new Response(body, { headers: { 'Content-Type': MEDIA_TYPES[extname(new URL(url).pathname).toLowerCase()] ?? 'application/octet-stream' } })
  },
})
