import { stat } from 'node:fs/promises'
import { extname, join, sep } from 'node:path'
import { pathToFileURL } from 'node:url'
import { HOST } from './app-origin.ts'
import { INTERFACE_POLICY } from './content-policy.ts'

export type FetchFile = (fileUrl: string) => Promise<Response>

/** Answers an address of the private scheme from the files under `root`; every route gives the shell page. */
export async function answerAppRequest(url: string, root: string, fetchFile: FetchFile): Promise<Response> {
  const { host, pathname } = new URL(url)
  if (host !== HOST) return new Response(null, { status: 404 })

  const path = decodePath(pathname)
  if (path === null) return new Response(null, { status: 400 })

  const file = join(root, path)
  if (file !== root && !file.startsWith(root + sep)) return new Response(null, { status: 404 })
  if (await isFile(file)) return answerFile(file, fetchFile)

  // A missing asset must not turn into the shell page.
  if (extname(path)) return new Response(null, { status: 404 })
  const shellPage = join(root, '200.html')
  return answerFile(await isFile(shellPage) ? shellPage : join(root, 'index.html'), fetchFile)
}

/** Every page gets the content policy, also one that is asked for by its file's name. */
async function answerFile(file: string, fetchFile: FetchFile): Promise<Response> {
  const answer = await fetchFile(pathToFileURL(file).href)
  if (extname(file) !== '.html') return answer
  const { body, status, headers } = answer
  const all = new Headers(headers)
  all.set('Content-Security-Policy', INTERFACE_POLICY)
  return new Response(body, { status, headers: all })
}

function decodePath(path: string): string | null {
  try {
    return decodeURIComponent(path)
  } catch {
    return null
  }
}

async function isFile(path: string): Promise<boolean> {
  // A path with a zero byte is refused by throwing.
  return stat(path).then((found) => found.isFile(), () => false)
}
