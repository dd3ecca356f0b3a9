/** What the host gives the main window's page; missing in an ordinary browser. */
export interface DesktopBridge {
  platform: string
  invoke(command: string, args?: Record<string, unknown>): Promise<unknown>
  listen(event: string, handler: (payload: never) => void): () => void
}

declare global {
  interface Window { veskDesktop?: DesktopBridge }
}

const OUTSIDE_HOST = 'Фронт открыт не в приложении'

export function isDesktop(): boolean {
  return typeof window !== 'undefined' && window.veskDesktop !== undefined
}

/** Runs a command of the host; a refusal reaches the caller as the host's message. */
export async function desktopInvoke<T = void>(command: string, args: Record<string, unknown> = {}): Promise<T> {
  try {
    return await bridge().invoke(command, args) as T
  } catch (failure) {
    // Between host and page only the text of a failure passes.
    throw failure instanceof Error ? failure : new Error(String(failure))
  }
}

/** Resolves with the function that ends the subscription. */
export async function desktopListen<T = void>(event: string, handler: (payload: T) => void): Promise<() => void> {
  return bridge().listen(event, handler)
}

export async function openExternal(url: string): Promise<void> {
  if (isDesktop()) return desktopInvoke('open_external', { url })
  window.open(url, '_blank', 'noopener')
}

function bridge(): DesktopBridge {
  if (!isDesktop()) throw new Error(OUTSIDE_HOST)
  return window.veskDesktop!
}
