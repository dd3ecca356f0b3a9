/*
 * Checks which addresses `checkPageUrl` opens unasked, which need approval and which it refuses.
 * Name lookup is replaced by the `NAMES` table, so no result depends on the network, and a name
 * outside it rejects like one that does not resolve.
 */
import { lookup } from 'node:dns/promises'
import { expect, test, vi } from 'vitest'
import { checkPageUrl } from './url.ts'

vi.mock('node:dns/promises', () => ({ lookup: vi.fn() }))

const NAMES: Record<string, string[]> = {
  'printer.home': ['192.168.1.5', 'fe80::1'],
  'half.example': ['10.0.0.1', '93.184.216.34'],
  'site.example': ['93.184.216.34'],
}
// The family is 4 even for `fe80::1`, since `isLocalUrl` reads nothing but the address.
vi.mocked(lookup).mockImplementation((async (host: string) => {
  if (!NAMES[host]) throw new Error('ENOTFOUND')
  return NAMES[host].map((address) => ({ address, family: 4 }))
}) as never)

test.each([
  'http://localhost:3000/a', 'http://localhost./', 'http://app.localhost/', 'http://[::1]/', 'http://10.1.2.3/', 'http://100.64.0.1/',
  'http://169.254.1.1/', 'http://0.0.0.0/', 'http://2130706433/', 'http://172.16.0.1/', 'http://[fd00::1]/', 'http://[fe80::1]/', 'http://printer.home/',
])('%s opens by itself', async (address) => {
  // The URL parser reads 2130706433 as 127 × 2^24 + 1 and writes it as 127.0.0.1.
  expect((await checkPageUrl(address, false, 'browser_open')).href).toBe(address.replace('2130706433', '127.0.0.1'))
})

test.each([
  'https://172.32.0.1/', 'https://100.128.0.1/', 'https://8.8.8.8/', 'https://[2001:db8::1]/', 'https://[fc::1]/',
  'https://half.example/', 'https://site.example/', 'https://notlocalhost/',
])('%s waits for the user', async (address) => {
  // Resolving to a public address makes this a policy refusal; unresolved, it would be
  // `not_found`.
  NAMES.notlocalhost = ['93.184.216.34']
  await expect(checkPageUrl(address, false, 'browser_eval')).rejects
    .toMatchObject({ code: 'policy_denied', details: { tool: 'browser_eval', url: address, external: true } })
  expect((await checkPageUrl(address, true, 'browser_eval')).href).toBe(address)
})

// Approval skips the lookup but not the parsing and scheme checks.
test.each([
  ['http://gone.example/', false, 'not_found'],
  ['file:///etc/passwd', true, 'invalid_params'],
  ['about:blank', true, 'invalid_params'],
  ['example.com', true, 'invalid_params'],
])('%s (approved: %s) is refused as %s', async (address, approved, code) => {
  await expect(checkPageUrl(address, approved, 'browser_open')).rejects.toMatchObject({ code, details: { url: address } })
})
