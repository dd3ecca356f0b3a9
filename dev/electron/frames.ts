import type * as Electron from 'electron'
import { partOf } from './part.ts'
import { toHostUrl } from './protocol.ts'

/** The frames of one page, each the same object as long as it lives, so that the host can compare them. */
export class Frames {
  readonly main = newFrame(null)
  #known = new Map<string, Electron.WebFrameMain>()

  setMain(id: string): void { this.#known.set(id, this.main) }
  remove(id: string): void { this.#known.delete(id) }

  at(id: string, parentId?: string): Electron.WebFrameMain {
    const known = this.#known.get(id)
    if (known) return known
    const frame = newFrame(parentId === undefined ? this.main : this.at(parentId))
    this.#known.set(id, frame)
    return frame
  }

  /** Notes which address a frame shows. */
  place(id: string, url: string, parentId?: string): void {
    Object.assign(this.at(id, parentId), { url: toHostUrl(url) })
  }
}

function newFrame(parent: Electron.WebFrameMain | null): Electron.WebFrameMain {
  return partOf<Electron.WebFrameMain>('webFrameMain', { url: '', parent })
}
