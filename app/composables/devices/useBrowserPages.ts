import { desktopInvoke, desktopListen, isDesktop } from '~/composables/service/desktop'
import type { BrowserPageEvent, BrowserPageInfo, BrowserPageSize } from '~~/code-protocol/browser-pages'

/** The page that the assistant has open for a chat. */
export interface BrowserPageState {
  url: string
  /** It should show beside the chat. */
  open: boolean
  /** What the assistant did last: the name of a browser tool. */
  action: string | null
  actionAt: number
  viewport: BrowserPageSize | null
}

/** So long a page counts as active after an action. */
const BROWSER_ACTIVE_MS = 4000

const NEW_PAGE: BrowserPageState = { url: '', open: false, action: null, actionAt: 0, viewport: null }

let isInitialized = false

/** The pages of the assistant's browser; outside the desktop app there are none. */
export function useBrowserPages() {
  const pages = useState<Record<string, BrowserPageState>>('browserPages', () => ({}))
  /** Moved by actions only, so that nothing has to tick. */
  const now = useState('browserPagesNow', () => Date.now())

  async function init(): Promise<void> {
    if (!isDesktop() || isInitialized) return
    isInitialized = true
    await desktopListen<BrowserPageEvent>('browser://page', follow)
    const open = await desktopInvoke<BrowserPageInfo[]>('browser_pages').catch((): BrowserPageInfo[] => [])
    for (const { chatId, url, viewport } of open) {
      if (!page(chatId)) change(chatId, { url, viewport })
    }
  }

  function follow(event: BrowserPageEvent) {
    const { chatId } = event
    if (event.kind === 'closed') {
      const { [chatId]: _closed, ...others } = pages.value
      pages.value = others
    } else if (event.kind === 'viewport') {
      change(chatId, { viewport: event.viewport })
    } else {
      now.value = Date.now()
      const done = event.kind === 'opened' ? { url: event.url, open: true, action: 'browser_open' } : { action: event.tool }
      change(chatId, { ...done, actionAt: now.value })
      setTimeout(() => { now.value = Date.now() }, BROWSER_ACTIVE_MS + 50)
    }
  }

  function change(chatId: string, state: Partial<BrowserPageState>) {
    pages.value = { ...pages.value, [chatId]: { ...NEW_PAGE, ...page(chatId), ...state } }
  }

  function page(chatId: string | null | undefined): BrowserPageState | null {
    return (chatId && pages.value[chatId]) || null
  }

  /** The assistant works on the chat's page just now. */
  function active(chatId: string | null | undefined): boolean {
    const state = page(chatId)
    return Boolean(state?.action) && now.value - state!.actionAt < BROWSER_ACTIVE_MS
  }

  function setOpen(chatId: string, open: boolean) {
    if (page(chatId)) change(chatId, { open })
  }

  return { pages, init, page, active, setOpen }
}
