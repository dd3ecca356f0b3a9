/*
 * Runs `signRequest` over the forms of arguments that `fetch` accepts and compares the headers
 * that would be sent. Requests to a listed service gain the signature, others keep what they had.
 */
import { expect, test } from 'vitest'
import { signRequest } from './signed-request'

/**
 * Only the origin of a service counts: the path in the first address doesn't narrow what gets
 * signed.
 */
const signature = {
  services: ['https://api.example/api/user', 'https://chat.example', ''],
  headers: { 'X-Vesk-Domain': 'vesk', 'X-Vesk-Client': 'linux/1.2.3' },
  page: 'app://vesk/chat/5',
}

/**
 * Options win over the request's own headers, as in `fetch`. A request signed without options
 * comes back as a lone copy, so its headers are read from there.
 */
const sent = (input: RequestInfo | URL, init?: RequestInit) => {
  const [target, options] = signRequest(input, init, signature)
  return Object.fromEntries(new Headers(options?.headers ?? (target instanceof Request ? target.headers : undefined)))
}
/**
 * Lower case, because `Headers` yields its names that way.
 */
const SIGNED = { 'x-vesk-domain': 'vesk', 'x-vesk-client': 'linux/1.2.3' }

test.each<[string, RequestInfo | URL, RequestInit | undefined, Record<string, string>]>([
  ['the REST API', 'https://api.example/api/user/chats', undefined, SIGNED],
  ['the chat service', new URL('https://chat.example/chats/5/messages'), { method: 'POST', headers: { a: '1' } }, { a: '1', ...SIGNED }],
  ['a value given before is replaced', 'https://chat.example/', { headers: { 'x-vesk-client': 'old' } }, SIGNED],
  ['the file storage', 'https://files.example/a.png', { headers: { a: '1' } }, { a: '1' }],
  ['the page itself', '/icon.svg', undefined, {}],
  ['an address that cannot be read', 'https://', undefined, {}],
  ['a request alone', new Request('https://chat.example/', { headers: { a: '1' } }), undefined, { a: '1', ...SIGNED }],
  ['a request with options but no headers', new Request('https://chat.example/', { headers: { a: '1' } }), { cache: 'no-store' }, { a: '1', ...SIGNED }],
  ['a request with headers beside it', new Request('https://chat.example/', { headers: { a: '1' } }), { headers: { b: '2' } }, { b: '2', ...SIGNED }],
])('%s', (_, input, init, headers) => {
  expect(sent(input, init)).toEqual(headers)
})
