import type { IpcMain, IpcMainInvokeEvent, WebFrameMain } from 'electron'

export type CommandArgs = Record<string, unknown>
export type CommandHandler = (args: CommandArgs, sender: IpcMainInvokeEvent) => unknown
export type CommandReply = { ok: true; value: unknown } | { ok: false; error: string }
export type EventSender = (event: string, payload: unknown) => void

const handlers = new Map<string, CommandHandler>()
let sendEvent: EventSender | undefined

/** Offers a command to the interface. Modules call this as they load, so every command is there before any window. */
export function command(name: string, handler: CommandHandler): void {
  if (handlers.has(name)) throw new Error(`команда ${name} зарегистрирована дважды`)
  handlers.set(name, handler)
}

/** Tells the interface; lost while there is no window to hear it, or its page has just crashed. */
export function emit(event: string, payload: unknown = null): void {
  try {
    sendEvent?.(event, payload)
  } catch (error) {
    console.error(`[vesk] событие ${event} не дошло`, error)
  }
}

export function stringArg(args: CommandArgs, key: string): string {
  const value = args[key]
  if (typeof value !== 'string') throw new Error(`нет параметра ${key}`)
  return value
}

export function numberArg(args: CommandArgs, key: string): number {
  const value = args[key]
  if (typeof value !== 'number' || !Number.isFinite(value)) throw new Error(`нет параметра ${key}`)
  return value
}

export function setupIpc(ipc: Pick<IpcMain, 'handle'>, isTrusted: (frame: WebFrameMain | null) => boolean, send: EventSender): void {
  sendEvent = send
  ipc.handle('vesk:invoke', (event, name: unknown, args: unknown): Promise<CommandReply> | CommandReply => {
    // Before the look-up, so that a stranger doesn't learn which commands there are.
    if (!isTrusted(event.senderFrame)) return { ok: false, error: 'Команда не от приложения' }
    return answer(name, args, event)
  })
}

async function answer(name: unknown, args: unknown, event: IpcMainInvokeEvent): Promise<CommandReply> {
  const handler = typeof name === 'string' ? handlers.get(name) : undefined
  if (!handler) return { ok: false, error: `Команда ${String(name)} не поддерживается этой версией приложения` }
  try {
    const value = await handler(typeof args === 'object' && args !== null ? args as CommandArgs : {}, event)
    return { ok: true, value: value ?? null }
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}
