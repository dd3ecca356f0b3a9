/*
 * Runs the address handler against a real temporary folder, with a file fetcher that reads from
 * disk and answers 200. The folder is made once and shared by all tests. The last test deletes the
 * shell page for good, so whatever expects 'shell' has to run before it.
 */
import { mkdtemp, mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { answerAppRequest } from './app-files.ts'

let folder: string
let root: string

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vesk-files-'))
  root = join(folder, 'public')
  await mkdir(join(root, 'chat'), { recursive: true })
  // A neighbour whose name begins with the root's own name: a prefix check without the separator
  // would take it for a part of the root.
  await mkdir(join(folder, 'public-not'))
  await Promise.all([
    writeFile(join(root, '200.html'), 'shell'), writeFile(join(root, 'index.html'), 'index'),
    writeFile(join(root, 'a b.js'), 'script'), writeFile(join(folder, 'public-not', 'secret'), 'secret'),
  ])
})
afterAll(() => rm(folder, { recursive: true }))

const ask = (url: string) => answerAppRequest(url, root, async (file) => new Response(await readFile(fileURLToPath(file))))

// `/chat` is a real folder, yet it gives the shell, as only plain files are served. The dots in
// `?x=1.js#y.js` lie outside the path, so they don't make it an asset.
test.each([
  ['app://vesk/', 'shell'],
  ['app://vesk/chat', 'shell'],
  ['app://vesk/chat/5?x=1.js#y.js', 'shell'],
  ['app://vesk/a%20b.js', 'script'],
])('%s gives %s', async (url, body) => {
  const answer = await ask(url)
  expect([answer.status, await answer.text()]).toEqual([200, body])
})

// An encoded slash passes URL parsing and becomes a `..` step only once decoded. `stat` refuses
// the zero byte and the path has no extension, so it counts as a route and gives 200. `%E0%A4%A`
// is cut short and cannot be decoded.
test.each([
  ['app://vesk/x.js', 404],
  ['app://vesk/..%2f..%2fetc%2fpasswd', 404],
  ['app://vesk/..%2fpublic-not%2fsecret', 404],
  ['app://vesk/a%00b', 200],
  ['app://vesk/%E0%A4%A', 400],
  ['app://other/', 404],
])('%s gets %i', async (url, status) => {
  expect((await ask(url)).status).toBe(status)
})

test('pages carry the content policy, whatever their address, and nothing else does', async () => {
  const policies = await Promise.all(['', 'index.html', 'a%20b.js'].map(async (path) => (await ask(`app://vesk/${path}`)).headers.has('Content-Security-Policy')))
  expect(policies).toEqual([true, true, false])
})

test('without a shell page the index page stands in', async () => {
  await rm(join(root, '200.html'))
  expect(await (await ask('app://vesk/chat/5')).text()).toBe('index')
})
