/*
 * Links one page to the host's IPC over the DevTools protocol. Messages from the page arrive
 * through a binding in pieces, are put together per script world and go to `ipcMain`; replies and
 * events go back as evaluated calls of the same name. The maps follow the worlds as Chromium
 * creates and destroys them, so a navigation replaces the receivers by itself.
 */
import type * as Electron from 'electron'
import type { Answer, PageSession } from './chromium.ts'
import type { Frames } from './frames.ts'
import { answerInvoke, takeMessage } from './ipc.ts'
import { pageScript } from './page-script.ts'
import type { ToHost, ToPage } from './page-side.ts'
import { settings } from './settings.ts'
import { receiveValues, sendValue } from './wire.ts'

const BINDING = '__standInShell'

/** Carries what a page's preload script and the host say to each other. */
export class PageMessages {
  #page: PageSession
  #frames: Frames
  #sender: unknown
  /** A page's message names only the script world that it comes from. */
  #worlds = new Map<number, (piece: string) => void>()
  /**
   * Changes with each new document in the main frame; events from the host go to this world only.
   */
  #mainWorld = 0
  #lastMessage = 0

  constructor(page: PageSession, frames: Frames, sender: unknown) {
    this.#page = page
    this.#frames = frames
    this.#sender = sender
    page.on('Runtime.executionContextCreated', ({ context }) => this.#addWorld(context))
    page.on('Runtime.executionContextDestroyed', ({ executionContextId }) => this.#worlds.delete(executionContextId))
    page.on('Runtime.executionContextsCleared', () => this.#worlds.clear())
    page.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name === BINDING) this.#worlds.get(executionContextId)?.(payload)
    })
  }

  /**
   * Has to be done before the page's address is opened: Chromium runs the script only in documents
   * created afterwards.
   */
  async load(preload: string): Promise<void> {
    await Promise.all([
      this.#page.send('Runtime.addBinding', { name: BINDING }),
      this.#page.send('Page.addScriptToEvaluateOnNewDocument', { source: pageScript(BINDING, preload, settings.hasBridgeInSubFrames) }),
    ])
  }

  send(channel: string, args: unknown[]): void {
    this.#tell(this.#mainWorld, { kind: 'event', channel, args })
  }

  #addWorld({ id, auxData }: Answer): void {
    // Only a frame's default world gets a receiver; what other worlds send through the binding is
    // dropped.
    if (!auxData?.isDefault) return
    const frame = this.#frames.at(auxData.frameId)
    if (frame === this.#frames.main) this.#mainWorld = id
    // The receiver remembers frame and world, so a reply reaches the subframe that asked and not
    // the main frame.
    this.#worlds.set(id, receiveValues((message: ToHost) => void this.#take(message, frame, id)))
  }

  async #take({ kind, call, channel, args }: ToHost, senderFrame: Electron.WebFrameMain, world: number): Promise<void> {
    const event = { sender: this.#sender, senderFrame } as Electron.IpcMainEvent & Electron.IpcMainInvokeEvent
    if (kind === 'send') {
      takeMessage(channel, event, args)
      return
    }
    // A missing handler throws as well, so the page gets an error reply in either case and its
    // call does not stay open.
    try {
      this.#tell(world, { kind: 'reply', call, value: await answerInvoke(channel, event, args) })
    } catch (error) {
      this.#tell(world, { kind: 'reply', call, error: `Error invoking remote method '${channel}': ${String(error)}` })
    }
  }

  #tell(world: number, message: ToPage): void {
    sendValue((piece) => {
      // Quoting the piece as JSON makes it a string literal, so quotes and line breaks in it
      // cannot end the expression early.
      const expression = `${BINDING}(${JSON.stringify(piece)})`
      // A page that has gone meanwhile misses it, as in Electron.
      void this.#page.send('Runtime.evaluate', { expression, contextId: world }).catch(() => {})
    }, ++this.#lastMessage, message)
  }
}
