/*
 * Holds menus as the templates they were built from, so that they can be read as plain data and
 * clicked by label. The application menu and the last opened context menu are kept on the class,
 * where the controls find them. A click follows the labels down to one item and runs its own
 * action or that of its role.
 */
import type * as Electron from 'electron'
import { app } from './app.ts'
import { BrowserWindow } from './browser-window.ts'

type ItemOptions = Electron.MenuItemConstructorOptions

/** What a user reads in a menu; a separator is "—". */
export interface ShownItem { label: string; enabled: boolean; accelerator?: string; submenu?: ShownItem[] }

/**
 * The window roles do nothing when no window is open.
 */
const ROLES: Partial<Record<NonNullable<ItemOptions['role']>, () => void>> = {
  quit: () => app.quit(),
  close: () => frontWindow()?.close(),
  minimize: () => frontWindow()?.minimize(),
  reload: () => void frontWindow()?.webContents.reload(),
  togglefullscreen: () => frontWindow()?.setFullScreen(!frontWindow()?.isFullScreen()),
}

/** A menu kept as data, for a test to read and click. */
export class Menu {
  static application: Menu | null = null
  /** The context menu that was opened last. */
  static opened: Menu | null = null

  static buildFromTemplate(items: ItemOptions[]): Menu { return new Menu(items) }
  static setApplicationMenu(menu: Menu | null): void { Menu.application = menu }
  static getApplicationMenu(): Menu | null { return Menu.application }

  #items: ItemOptions[]

  constructor(items: ItemOptions[] = []) { this.#items = items }

  popup(): void { Menu.opened = this }

  shown(): ShownItem[] { return this.#items.map(shownItem) }

  /** Clicks the item that this way of labels leads to. */
  click(...labels: string[]): void {
    let items = this.#items
    for (const [index, label] of labels.entries()) {
      const item = items.find((candidate) => candidate.label === label)
      if (!item) throw new Error(`There is no "${label}" among ${items.map((candidate) => candidate.label ?? '—').join(', ')}`)
      // For `click('File', 'Quit')`, index 0 only steps into the submenu of File, and index 1 is
      // the last one and presses Quit. Without labels nothing is pressed.
      if (index === labels.length - 1) return press(item)
      items = item.submenu as ItemOptions[]
    }
  }
}

function press(item: ItemOptions): void {
  if (item.enabled === false) throw new Error(`"${item.label}" is disabled`)
  // An item's own action wins over its role. It is called without the item, window and event that
  // Electron would pass.
  if (item.click) return (item.click as () => void)()
  const act = item.role && ROLES[item.role]
  if (!act) throw new Error(`The stand-in shell knows no role ${item.role}`)
  act()
}

function shownItem({ type, label = '', enabled = true, accelerator, submenu }: ItemOptions): ShownItem {
  return {
    label: type === 'separator' ? '—' : label,
    enabled,
    ...(accelerator && { accelerator: String(accelerator) }),
    ...(Array.isArray(submenu) && { submenu: submenu.map(shownItem) }),
  }
}

/**
 * Without a focused window the one opened first among those still open is taken, since the set
 * keeps the order of insertion.
 */
function frontWindow(): BrowserWindow | undefined {
  return BrowserWindow.getFocusedWindow() ?? BrowserWindow.getAllWindows()[0]
}
