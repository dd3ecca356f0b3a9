/*
 * Builds a window's right-click menu anew for each click, from what Electron reports about the
 * place. Five functions each give a group of items or an empty list; empty groups are dropped, the
 * others are joined with separators, and no menu opens when nothing is left.
 */
import { clipboard, Menu } from 'electron'
import type { BrowserWindow, ContextMenuParams, MenuItemConstructorOptions } from 'electron'
import { opensOutside } from './external-links.ts'

export interface ContextMenuOptions {
  internalPath: (url: string) => string | null
  onCopyLink: (path: string) => void
}

const MAX_SUGGESTIONS = 5
const MAX_LOOKUP_LENGTH = 24

export function attachContextMenu(window: BrowserWindow, options: ContextMenuOptions): void {
  window.webContents.on('context-menu', (_, params) => {
    const groups = [
      spellingItems(window, params),
      lookUpItems(window, params),
      editItems(params),
      linkItems(params, options),
      imageItems(window, params),
    ].filter((group) => group.length)
    if (!groups.length) return
    // Only index 0 goes without a separator, so none stands at an end: groups of 1 and 4 items
    // make 6 entries.
    const template = groups.flatMap((group, index) => index ? [{ type: 'separator' as const }, ...group] : group)
    Menu.buildFromTemplate(template).popup({ window })
  })
}

function spellingItems({ webContents }: BrowserWindow, params: ContextMenuParams): MenuItemConstructorOptions[] {
  const word = params.misspelledWord
  if (!word) return []
  const suggestions = params.dictionarySuggestions.slice(0, MAX_SUGGESTIONS)
    .map((suggestion) => ({ label: suggestion, click: () => webContents.replaceMisspelling(suggestion) }))
  // Without suggestions a disabled line takes their place, and the word can still be added to the
  // dictionary.
  return [
    ...(suggestions.length ? suggestions : [{ label: 'Нет вариантов', enabled: false }]),
    { label: 'Запомнить написание', click: () => { webContents.session.addWordToSpellCheckerDictionary(word) } },
  ]
}

function lookUpItems({ webContents }: BrowserWindow, { selectionText }: ContextMenuParams): MenuItemConstructorOptions[] {
  const text = selectionText.trim()
  if (process.platform !== 'darwin' || !text) return []
  // The cut is for the label alone: 30 characters show as 24 and an ellipsis, while the look-up
  // takes the page's whole selection.
  const shown = text.length > MAX_LOOKUP_LENGTH ? `${text.slice(0, MAX_LOOKUP_LENGTH)}…` : text
  return [{ label: `Найти «${shown}»`, click: () => webContents.showDefinitionForSelection() }]
}

function editItems({ isEditable, editFlags, selectionText }: ContextMenuParams): MenuItemConstructorOptions[] {
  // In a field all four items stay and the flags grey them out; elsewhere only copying is offered,
  // and only with a selection. The roles leave the work to Electron.
  if (isEditable) {
    return [
      { label: 'Вырезать', role: 'cut', enabled: editFlags.canCut },
      { label: 'Скопировать', role: 'copy', enabled: editFlags.canCopy },
      { label: 'Вставить', role: 'paste', enabled: editFlags.canPaste },
      { label: 'Выбрать все', role: 'selectAll', enabled: editFlags.canSelectAll },
    ]
  }
  return selectionText ? [{ label: 'Скопировать', role: 'copy' }] : []
}

function linkItems({ linkURL }: ContextMenuParams, { internalPath, onCopyLink }: ContextMenuOptions): MenuItemConstructorOptions[] {
  const path = internalPath(linkURL)
  // The address of the private scheme means nothing outside; the page knows the one on the web.
  if (path !== null) return [{ label: 'Скопировать ссылку', click: () => onCopyLink(path) }]
  // An address that doesn't parse or has another scheme, such as file:, gets no item.
  if (!opensOutside(linkURL)) return []
  return [{ label: 'Скопировать адрес ссылки', click: () => { void clipboard.writeText(linkURL) } }]
}

function imageItems({ webContents }: BrowserWindow, { mediaType, hasImageContents, x, y }: ContextMenuParams): MenuItemConstructorOptions[] {
  // An image that has not loaded has no contents to copy.
  if (mediaType !== 'image' || !hasImageContents) return []
  return [{ label: 'Скопировать изображение', click: () => webContents.copyImageAt(x, y) }]
}
