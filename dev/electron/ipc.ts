/*
 * Keeps the host's side of IPC in two places: one handler per channel for calls that want an
 * answer, and an emitter for messages that want none. The host registers through `ipcMain`, and
 * the page's messages arrive through the two exported functions.
 */
import { EventEmitter } from 'node:events'
import type * as Electron from 'electron'
import { partOf } from './part.ts'

type Handler = (event: Electron.IpcMainInvokeEvent, ...args: unknown[]) => unknown

const handlers = new Map<string, Handler>()
const listeners = new EventEmitter()

export const ipcMain = partOf<Electron.IpcMain>('ipcMain', Object.assign(listeners, {
  // A second handler for the same channel replaces the first.
  handle(channel: string, handler: Handler) { handlers.set(channel, handler) },
  removeHandler(channel: string) { handlers.delete(channel) },
}) as Partial<Electron.IpcMain>)

export async function answerInvoke(channel: string, event: Electron.IpcMainInvokeEvent, args: unknown[]): Promise<unknown> {
  const handler = handlers.get(channel)
  if (!handler) throw new Error(`No handler registered for '${channel}'`)
  return handler(event, ...args)
}

export function takeMessage(channel: string, event: Electron.IpcMainEvent, args: unknown[]): void {
  listeners.emit(channel, event, ...args)
}
