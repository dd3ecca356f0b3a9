/**
 * The cookies of a page on the app's own scheme, where the browser keeps none. Elsewhere nothing: real cookies work.
 *
 * The shell page carries this function as text, so it stands alone: no imports, no helpers outside.
 */
export function createCookieStore(protocol: string, local: Storage, session: Storage, now: () => number) {
  if (protocol !== 'app:') return undefined

  const KEY = 'vesk:cookies'
  // A jar that its storage refused lasts as long as the page.
  const unsaved = new Map<Storage, Map<string, unknown>>()

  function load(storage: Storage): Map<string, unknown> {
    const kept = unsaved.get(storage)
    if (kept) return kept
    try {
      return new Map(Object.entries(JSON.parse(storage.getItem(KEY) ?? '{}') ?? {}))
    } catch {
      return new Map()
    }
  }

  function save(storage: Storage, jar: Map<string, unknown>) {
    try {
      storage.setItem(KEY, JSON.stringify(Object.fromEntries(jar)))
      unsaved.delete(storage)
    } catch {
      unsaved.set(storage, jar)
    }
  }

  function loadPersistent() {
    const jar = load(local)
    const living = new Map([...jar].filter(([, entry]) => Number((entry as { e?: number } | null)?.e) > now()))
    if (living.size < jar.size) save(local, living)
    return living
  }

  function read(): string {
    const entries = loadPersistent()
    for (const [name, value] of load(session)) if (!entries.has(name)) entries.set(name, value)
    return [...entries].map(([name, entry]) => `${name}=${(entry as { v?: string })?.v ?? entry}`).join('; ')
  }

  function write(text: string) {
    const [pair = '', ...attributes] = text.split(';')
    const name = pair.slice(0, pair.indexOf('=')).trim()
    if (!pair.includes('=') || !name) return
    const value = pair.slice(pair.indexOf('=') + 1).trim()

    let maxAge: number | undefined
    let expires: number | undefined
    for (const attribute of attributes) {
      const [key = '', setting = ''] = attribute.split('=').map((piece) => piece.trim())
      if (key.toLowerCase() === 'max-age' && /^-?\d+$/.test(setting)) maxAge = Number(setting)
      if (key.toLowerCase() === 'expires' && !Number.isNaN(Date.parse(setting))) expires = Date.parse(setting)
    }
    const end = maxAge === undefined ? expires : now() + maxAge * 1000

    const persistent = loadPersistent()
    const transient = load(session)
    persistent.delete(name)
    transient.delete(name)
    if (end === undefined) transient.set(name, value)
    else if (end > now()) persistent.set(name, { v: value, e: end })
    save(local, persistent)
    save(session, transient)
  }

  return { read, write }
}
