/*
 * Keeps shown notifications in a list instead of drawing them, so that a test can read and click
 * them.
 */
import { EventEmitter } from 'node:events'
import type * as Electron from 'electron'

export class Notification extends EventEmitter {
  /** Those on the screen now, oldest first. */
  static shown: Notification[] = []
  static isSupported(): boolean { return true }

  readonly title: string
  readonly body: string

  constructor({ title = '', body = '' }: Electron.NotificationConstructorOptions = {}) {
    super()
    this.title = title
    this.body = body
  }

  show(): void { Notification.shown.push(this) }

  close(): void {
    // Makes a new array, so a list that someone took before stays as it was.
    Notification.shown = Notification.shown.filter((other) => other !== this)
    this.emit('close')
  }

  click(): void {
    this.emit('click')
    this.close()
  }
}
