import type * as Electron from 'electron'
import type { Chromium } from './chromium.ts'
import { partOf } from './part.ts'

type RequestHandler = NonNullable<Parameters<Electron.Session['setPermissionRequestHandler']>[0]>
type CheckHandler = NonNullable<Parameters<Electron.Session['setPermissionCheckHandler']>[0]>

/** What pages may ask for: Chromium's name, and how Electron puts the question. */
const PERMISSIONS = [
  { name: 'microphone', permission: 'media', mediaTypes: ['audio'] },
  { name: 'camera', permission: 'media', mediaTypes: ['video'] },
  { name: 'clipboard-read', permission: 'clipboard-read' },
  { name: 'clipboard-write', permission: 'clipboard-sanitized-write' },
  { name: 'geolocation', permission: 'geolocation' },
  { name: 'notifications', permission: 'notifications' },
] as const

let onRequest: RequestHandler | null = null
let onCheck: CheckHandler | null = null

export const spellChecker = { languages: [] as string[], learned: [] as string[] }

export const defaultSession = partOf<Electron.Session>('session', {
  setPermissionRequestHandler(handler) { onRequest = handler },
  setPermissionCheckHandler(handler) { onCheck = handler },
  setSpellCheckerLanguages(languages) { spellChecker.languages = languages },
  addWordToSpellCheckerDictionary(word) {
    spellChecker.learned.push(word)
    return true
  },
})

export const session = partOf<typeof Electron.session>('session', { defaultSession, fromPartition: () => defaultSession })

/** Chromium asks no one while it runs, so the host's answers are fetched as a page opens. */
export async function settlePermissions(chromium: Chromium, pageUrl: string, hostUrl: string): Promise<void> {
  if (!URL.parse(pageUrl)?.host) return
  await Promise.all(PERMISSIONS.map(async ({ name, ...question }) => {
    const { isFree, isGranted } = await askPermission(hostUrl, question)
    const setting = isFree && isGranted ? 'granted' : 'denied'
    await chromium.send('Browser.setPermission', { permission: { name }, setting, origin: new URL(pageUrl).origin })
  }))
}

/** What the host says when a page looks whether it may, and when it asks. A host that doesn't care allows all. */
export async function askPermission(url: string, { permission, ...details }: { permission: string; mediaTypes?: readonly string[] }) {
  const origin = /^[a-z-]+:\/\/[^/]*/.exec(url)?.[0] ?? ''
  const facts = { isMainFrame: true, requestingUrl: url }
  return {
    isFree: onCheck?.(null, permission as never, origin, facts) ?? true,
    isGranted: await new Promise<boolean>((resolve) => {
      if (onRequest) onRequest(null as never, permission as never, resolve, { ...facts, ...details } as never)
      else resolve(true)
    }),
  }
}
