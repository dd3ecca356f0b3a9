/** What the host tells the interface of the assistant's pages, one for each chat: `browser://page`. */
export type BrowserPageEvent = { chatId: string } & (
  | { kind: 'opened'; url: string }
  | { kind: 'viewport'; viewport: BrowserPageSize | null }
  /** The assistant did something on the page; `tool` is the name of the browser tool. */
  | { kind: 'action'; tool: string }
  | { kind: 'closed' }
)

/** An open page in the answer of `browser_pages`. */
export interface BrowserPageInfo { chatId: string; url: string; viewport: BrowserPageSize | null }

/** Width and height that the assistant fixed. Without them the page is as large as its place. */
export type BrowserPageSize = [width: number, height: number]
