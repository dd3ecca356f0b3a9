// A question that an access or limit card answered is kept until it can be asked again.

const KEY = 'vesk:blocked-question'
const LIFETIME = 3_600_000

interface BlockedQuestion { chatId: string; text: string; at: number }

export function rememberBlockedQuestion(chatId: string, text: string): void {
  try {
    sessionStorage.setItem(KEY, JSON.stringify({ chatId, text, at: Date.now() } satisfies BlockedQuestion))
  } catch { /* Then it has to be typed again. */ }
}

export function readBlockedQuestion(chatId: string): string | null {
  const stored = read()
  const isFresh = typeof stored?.at === 'number' && Date.now() - stored.at < LIFETIME
  return isFresh && stored.chatId === chatId && typeof stored.text === 'string' && stored.text ? stored.text : null
}

/** Forgets the question of this chat; any without one. */
export function clearBlockedQuestion(chatId?: string): void {
  if (chatId !== undefined && read()?.chatId !== chatId) return
  try {
    sessionStorage.removeItem(KEY)
  } catch { /* Nothing was stored, then. */ }
}

function read(): BlockedQuestion | null {
  try {
    return JSON.parse(sessionStorage.getItem(KEY) ?? 'null') as BlockedQuestion | null
  } catch {
    return null
  }
}
