/*
 * Lets the quick-ask page send its actions over one channel and hear each show.
 */
import { contextBridge, ipcRenderer } from 'electron'

contextBridge.exposeInMainWorld('veskQuick', {
  submit: (text: unknown) => ipcRenderer.send('vesk:quick', 'submit', String(text)),
  hide: () => ipcRenderer.send('vesk:quick', 'hide'),
  // Text that is no number becomes NaN, which the main process ignores.
  resize: (height: unknown) => ipcRenderer.send('vesk:quick', 'resize', Number(height)),
  onShow(handler: (quote: string | null) => void) {
    ipcRenderer.on('vesk:quick-show', (_, quote: unknown) => handler(typeof quote === 'string' ? quote : null))
  },
})
