import { contextBridge, ipcRenderer } from 'electron'
import type { CommandReply } from './commands.ts'

contextBridge.exposeInMainWorld('veskDesktop', {
  platform: process.platform,

  async invoke(command: string, args?: Record<string, unknown>): Promise<unknown> {
    const reply = await ipcRenderer.invoke('vesk:invoke', command, args) as CommandReply
    // The page gets the text itself: an error object would lose its message on the way.
    if (!reply.ok) throw reply.error
    return reply.value
  },

  listen(event: string, handler: (payload: unknown) => void): () => void {
    const listener = (_: unknown, name: string, payload: unknown) => { if (name === event) handler(payload) }
    ipcRenderer.on('vesk:event', listener)
    return () => { ipcRenderer.removeListener('vesk:event', listener) }
  },
})
