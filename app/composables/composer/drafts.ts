import { useEventListener } from '@vueuse/core'
import { useServiceUnavailable } from '~/composables/service/useServiceUnavailable'
import type { ChatMessage, QueuedInput } from '~/utils/chat/records'
import type { UnsentQuestions } from '~/utils/chat/session'

// What is typed but not sent outlives a reload. A storage that refuses reads as empty.

const SAVE_DELAY = 300
const MODEL_LIFETIME = 15_000
const PENDING_LIFETIME = 900_000
const PENDING_KEY = 'vesk:pending-message'
const OWNER_KEY = 'vesk:texts-of'
const unsentKey = (chatId: string) => `vesk:unsent:${chatId}`

/** What somebody else had typed in this window before is not for this user's eyes. */
export function forgetTextsOfOthers(user: number): void {
  const owner = read(OWNER_KEY)
  if (owner === String(user)) return
  const others = owner === null ? [] : Object.keys(sessionStorage).filter((key) => /^vesk:(draft|unsent|blocked-question)/.test(key))
  for (const key of others) write(key, null)
  write(OWNER_KEY, String(user))
}

export function saveComposerDraft(text: string, path = location.pathname): void {
  write(`vesk:draft:${path}`, text.trim() ? text : null)
}

export function readComposerDraft(path: string): string {
  return read(`vesk:draft:${path}`) ?? ''
}

/** Keeps a composer's text for its screen, and brings it back. */
export function useComposerDraft(text: Ref<string>) {
  let path: string | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  const restore = () => { if (path !== undefined && !text.value) text.value = readComposerDraft(path) }
  const saveNow = () => {
    clearTimeout(timer)
    if (path !== undefined && text.value.trim()) saveComposerDraft(text.value, path)
  }

  onMounted(() => {
    path = location.pathname
    restore()
  })
  // A message that an update of the service turned away was kept for the time after it.
  watch(useServiceUnavailable(), (isAway) => { if (!isAway) restore() })
  watch(text, (next) => {
    clearTimeout(timer)
    if (path === undefined) return
    if (next.trim()) timer = setTimeout(saveComposerDraft, SAVE_DELAY, next, path)
    else saveComposerDraft('', path)
  })
  onBeforeUnmount(saveNow)
  useEventListener(window, 'pagehide', saveNow)

  /** What is typed from now on belongs to a screen that is about to open. */
  function moveTo(next: string) {
    clearTimeout(timer)
    saveComposerDraft('', path)
    path = next
  }
  return { moveTo }
}

/** What stands in a chat and is not at the service yet: it would go with the page. */
export interface UnsentTexts extends UnsentQuestions { queue: QueuedInput[] }

export function saveUnsentTexts(chatId: string, texts: UnsentTexts): void {
  write(unsentKey(chatId), texts.underway || texts.failed.length || texts.queue.length ? JSON.stringify(texts) : null)
}

export function readUnsentTexts(chatId: string): UnsentTexts {
  return { after: 0, failed: [], queue: [], ...readJson<UnsentTexts>(unsentKey(chatId)) }
}

/** The model's name shows at once in a chat that is still being created. */
export function saveDraftModel(label: string, chatId: string): void {
  write(`vesk:draft-model:${chatId}`, label ? JSON.stringify({ label, at: Date.now() }) : null)
}

export function readDraftModel(chatId: string): string {
  const draft = readJson<{ label: string; at: number }>(`vesk:draft-model:${chatId}`)
  return draft && Date.now() - draft.at < MODEL_LIFETIME ? draft.label : ''
}

interface PendingMessage<T> { path: string; request: T; at: number }

/** Keeps a message while its author signs in. */
export function savePendingMessage(path: string, request: { message: ChatMessage }): void {
  write(PENDING_KEY, JSON.stringify({ path, request, at: Date.now() }))
}

/** Gives the message of this screen back, once. */
export function takePendingMessage<T extends { message: ChatMessage }>(path: string): T | null {
  const pending = readJson<PendingMessage<T>>(PENDING_KEY)
  if (pending?.path !== path) return null
  clearPendingMessage()
  const isFresh = typeof pending.at === 'number' && Date.now() - pending.at < PENDING_LIFETIME
  return isFresh && pending.request?.message ? pending.request : null
}

export function clearPendingMessage(): void {
  write(PENDING_KEY, null)
}

function readJson<T>(key: string): T | null {
  try {
    return JSON.parse(read(key) ?? 'null') as T | null
  } catch {
    return null
  }
}

function read(key: string): string | null {
  try {
    return sessionStorage.getItem(key)
  } catch {
    return null
  }
}

function write(key: string, value: string | null): void {
  try {
    if (value === null) sessionStorage.removeItem(key)
    else sessionStorage.setItem(key, value)
  } catch { /* Lost with the page, then. */ }
}
