/*
 * Models tray icons without drawing them. Each image made here has its facts in a weak map, from
 * which `Tray` takes them, so that its icon, tooltip and menu can be read back.
 */
import { EventEmitter } from 'node:events'
import { existsSync } from 'node:fs'
import type * as Electron from 'electron'
import type { Menu } from './menus.ts'
import { partOf } from './part.ts'

/** Images stay the files that they are; what is done to them is noted. */
interface ImageFacts { path: string; size?: { width?: number; height?: number }; isTemplate: boolean }

const facts = new WeakMap<Electron.NativeImage, ImageFacts>()

export const nativeImage = partOf<typeof Electron.nativeImage>('nativeImage', {
  createFromPath: (path: string) => image({ path, isTemplate: false }),
})

export class Tray extends EventEmitter {
  /** The one icon that a test looks at. */
  static current: Tray | null = null
  tooltip = ''
  menu: Menu | null = null
  readonly image: ImageFacts | undefined

  constructor(icon: Electron.NativeImage) {
    super()
    this.image = facts.get(icon)
    Tray.current = this
  }

  setToolTip(text: string): void { this.tooltip = text }
  setContextMenu(menu: Menu | null): void { this.menu = menu }
}

function image(known: ImageFacts): Electron.NativeImage {
  const made = partOf<Electron.NativeImage>('nativeImage', {
    isEmpty: () => !existsSync(known.path),
    // The copy gets facts of its own, so marking one image as a template later leaves the other
    // unmarked.
    resize: ({ width, height }) => image({ ...known, size: { width, height } }),
    // Changes the very object that a `Tray` may already hold, so the tray sees it too.
    setTemplateImage(isTemplate: boolean) { known.isTemplate = isTemplate },
  })
  facts.set(made, known)
  return made
}
