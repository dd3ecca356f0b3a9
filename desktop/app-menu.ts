/*
 * Builds the application menu from templates and installs it, with one layout for macOS and
 * another for every other platform. Items with a role leave their behaviour to Electron; only the
 * settings and show-window items call the given actions. The undo and clipboard items and the view
 * menu are shared by both layouts.
 */
import { app, Menu } from 'electron'
import type { MenuItemConstructorOptions } from 'electron'
import { APP_NAME } from './identity.ts'

/**
 * Only the Mac layout offers `showWindow`; the other one ignores it.
 */
export interface AppMenuActions { openSettings: () => void; showWindow: () => void }

/**
 * One plain object may stand in many places, because `buildFromTemplate` makes a new menu item
 * from each entry.
 */
const separator: MenuItemConstructorOptions = { type: 'separator' }
const undoAndClipboard: MenuItemConstructorOptions[] = [
  { label: 'Отменить', role: 'undo' },
  { label: 'Повторить', role: 'redo' },
  separator,
  { label: 'Вырезать', role: 'cut' },
  { label: 'Скопировать', role: 'copy' },
  { label: 'Вставить', role: 'paste' },
]

/**
 * Replaces the whole menu, so a later call with other actions leaves nothing of the earlier one.
 */
export function buildAppMenu(actions: AppMenuActions): void {
  const template = process.platform === 'darwin' ? macMenu(actions) : linuxMenu(actions)
  Menu.setApplicationMenu(Menu.buildFromTemplate(template))
}

/**
 * macOS shows the first entry as the application's own menu, so it has to stay first. Roles such
 * as `services`, `hideOthers`, `startSpeaking` and `front` exist only there, which is why the
 * layouts are kept apart.
 */
function macMenu({ openSettings, showWindow }: AppMenuActions): MenuItemConstructorOptions[] {
  return [
    {
      label: APP_NAME,
      submenu: [
        { label: `О программе ${APP_NAME}`, role: 'about' },
        separator,
        { label: 'Настройки…', accelerator: 'Command+,', click: openSettings },
        separator,
        { label: 'Службы', role: 'services' },
        separator,
        { label: `Скрыть ${APP_NAME}`, role: 'hide' },
        { label: 'Скрыть остальные', role: 'hideOthers' },
        { label: 'Показать все', role: 'unhide' },
        separator,
        { label: `Завершить ${APP_NAME}`, role: 'quit' },
      ],
    },
    {
      label: 'Правка',
      submenu: [
        ...undoAndClipboard,
        { label: 'Вставить и согласовать стиль', role: 'pasteAndMatchStyle' },
        { label: 'Удалить', role: 'delete' },
        { label: 'Выбрать все', role: 'selectAll' },
        separator,
        {
          label: 'Речь',
          submenu: [{ label: 'Начать озвучивание', role: 'startSpeaking' }, { label: 'Остановить озвучивание', role: 'stopSpeaking' }],
        },
      ],
    },
    viewMenu(),
    {
      label: 'Окно',
      role: 'window',
      submenu: [
        { label: 'Свернуть', role: 'minimize' },
        { label: 'Изменить масштаб', role: 'zoom' },
        separator,
        { label: APP_NAME, accelerator: 'Command+0', click: showWindow },
        { label: 'Закрыть окно', role: 'close' },
        separator,
        { label: 'Все окна — на передний план', role: 'front' },
      ],
    },
  ]
}

/**
 * There is no application menu outside macOS, so settings and quitting go under the first menu
 * here.
 */
function linuxMenu({ openSettings }: AppMenuActions): MenuItemConstructorOptions[] {
  return [
    {
      label: 'Файл',
      submenu: [
        { label: 'Настройки…', accelerator: 'Ctrl+,', click: openSettings },
        separator,
        { label: 'Закрыть окно', role: 'close' },
        { label: `Завершить ${APP_NAME}`, role: 'quit', accelerator: 'Ctrl+Q' },
      ],
    },
    {
      label: 'Правка',
      submenu: [
        ...undoAndClipboard,
        { label: 'Удалить', role: 'delete' },
        { label: 'Выбрать все', role: 'selectAll' },
      ],
    },
    viewMenu(),
  ]
}

function viewMenu(): MenuItemConstructorOptions {
  // A packaged app leaves these out, and with them the shortcuts that their roles bring.
  const forDevelopers: MenuItemConstructorOptions[] = [
    { label: 'Перезагрузить', role: 'reload' },
    { label: 'Инструменты разработчика', role: 'toggleDevTools' },
    separator,
  ]
  // Spreading `false` adds no keys, so outside macOS the zoom reset keeps the shortcut of its
  // role.
  return {
    label: 'Вид',
    submenu: [
      ...(app.isPackaged ? [] : forDevelopers),
      // The Mac's own Command+0 belongs to the window menu there.
      { label: 'Фактический размер', role: 'resetZoom', ...(process.platform === 'darwin' && { accelerator: 'Command+Shift+0' }) },
      { label: 'Увеличить', role: 'zoomIn' },
      { label: 'Уменьшить', role: 'zoomOut' },
      separator,
      { label: 'Во весь экран', role: 'togglefullscreen' },
    ],
  }
}
