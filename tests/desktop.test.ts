/*
 * Runs the desktop app and plays the system around it: tray, menus, dialogs, notifications,
 * displays and second starts. Most checks follow one loop: listen for an event or prepare a dialog
 * answer, act through the page's bridge or the system side, then compare what the page heard with
 * what the host did. Restarts within a test show what outlives the process. Results that arrive
 * later are polled, the others are read at once.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { expect, test } from './support/journey.ts'
import type { AppWindow } from './support/app-window.ts'

/**
 * Two screens side by side: the second begins at x 1920, where the first ends.
 */
const displays = [{ x: 0, y: 0, width: 1920, height: 1080 }, { x: 1920, y: 0, width: 1920, height: 1080 }]

// Gives the frame a bridge object of its own. Without it the call from the frame would fail for
// lack of a bridge, and the host's refusal would go untested.
test.use({ shell: { displays, hasBridgeInSubFrames: true } })

/**
 * Both flags are needed, since a minimized window can still report itself as visible. The main
 * window is the first in the list.
 */
const isShown = async (window: AppWindow) => {
  const [main] = await window.desktop.windows()
  return main!.isVisible && !main!.isMinimized
}

test('the page commands the host, a frame inside it and a foreign page do not', async ({ window, service }) => {
  await expect(window.invoke('nope')).rejects.toThrow('Команда nope не поддерживается этой версией приложения')

  const inFrame = await window.page.evaluate(async () => {
    const frame = document.createElement('iframe')
    frame.src = '/frame'
    document.body.append(frame)
    await new Promise((resolve) => { frame.onload = resolve })
    // The refusal is returned as a value, because the test compares it outside the page.
    return frame.contentWindow!.veskDesktop!.invoke('app_info').catch((error: unknown) => error)
  })
  expect(inFrame).toBe('Команда не от приложения')

  // Nothing leads there, but the bridge object would be there too.
  await window.page.goto(service.url)
  await expect(window.invoke('app_info')).rejects.toThrow('Команда не от приложения')
})

test('the app outlives a failure that nobody took care of, and a page that closes itself', async ({ window }) => {
  await window.desktop.breakSomething()
  expect(await window.invoke('app_info')).toMatchObject({ contour: 'local' })

  // The window has to be seen first; otherwise the check for a hidden one could pass before it had
  // ever appeared.
  await expect.poll(() => isShown(window)).toBe(true)
  await window.page.close()
  await expect.poll(() => isShown(window)).toBe(false)
  await window.desktop.clickTray('Открыть Vesk Ai')
  expect(await isShown(window)).toBe(true)
})

test('closing hides the window; a second start, the tray and a notification bring it back', async ({ window }) => {
  await expect.poll(() => isShown(window)).toBe(true)
  await window.desktop.closeWindow()
  expect(await isShown(window)).toBe(false)

  // The second process ends by itself with code 0 and leaves the showing of the window to the
  // first.
  expect(await window.launchAgain().ended).toBe(0)
  expect(await isShown(window)).toBe(true)

  await window.desktop.minimizeWindow()
  await window.desktop.clickTray('Открыть Vesk Ai')
  expect(await isShown(window)).toBe(true)

  await window.desktop.setFullScreen(true)
  await window.desktop.closeWindow()
  // Polled, unlike the plain close above, because leaving full screen can take a moment before the
  // window is hidden.
  await expect.poll(() => isShown(window)).toBe(false)
  const places = await window.heard('app://navigate')
  await window.invoke('notify_chat', { chatId: 'c1', title: 'Поход', kind: 'waiting' })
  await window.desktop.clickNotification()
  expect(await isShown(window)).toBe(true)
  expect(await places()).toEqual(['/chat/c1'])
})

test('the window opens where it was, or on a screen that is there', async ({ window }) => {
  // x 2000 lies on the second screen. With both screens the window returns there; with only the
  // first it moves to 0, 0 and keeps its 1000 by 700.
  const left = { x: 2000, y: 100, width: 1000, height: 700 }
  const place = async () => (await window.desktop.windows())[0]!.bounds
  await window.desktop.moveWindow(left)
  await window.restart({ displays })
  expect(await place()).toEqual(left)
  await window.restart({ displays: displays.slice(0, 1) })
  expect(await place()).toEqual({ ...left, x: 0, y: 0 })
})

test('a login start waits in the tray, unless a file is opened with it', async ({ window }) => {
  const atLogin = { isPackaged: true, args: ['--hidden'] }
  // The maximized state has to survive a start in which the window isn't shown, and comes to light
  // only when the tray opens it.
  await window.desktop.maximizeWindow()
  await window.restart(atLogin)
  // A page that reports itself ready must not bring up a window that was started hidden.
  await window.invoke('app_ready')
  expect(await isShown(window)).toBe(false)
  await window.desktop.clickTray('Открыть Vesk Ai')
  expect((await window.desktop.windows())[0]).toMatchObject({ isVisible: true, isMaximized: true })

  await window.restart({ ...atLogin, openedFiles: ['/tmp/a.txt'] })
  await expect.poll(() => isShown(window)).toBe(true)
})

test('a file is saved where the user says, and only a saved one is shown', async ({ window }) => {
  await window.gotoEmptyPage()
  const path = join(window.home, 'chosen.txt')
  // The letter takes two bytes in UTF-8, so the page can rebuild the same 20 MiB from the length
  // alone by alternating them. Only the save itself carries the data across.
  const data = Buffer.alloc(20 * 1024 * 1024, 'Ж')
  const save = () => window.page.evaluate((length) => {
    const letter = new TextEncoder().encode('Ж')
    const bytes = new Uint8Array(length).map((_, index) => letter[index % 2]!)
    return globalThis.window.veskDesktop!.invoke('save_file', { name: '../../etc/passwd', data: bytes })
  }, data.length)

  // No answer is prepared yet, so this is the dialog being dismissed: null, and no file.
  expect(await save()).toBe(null)
  await window.desktop.answerDialog([path])
  expect(await save()).toBe(path)
  expect(data.equals(await readFile(path))).toBe(true)
  const [dialog] = await window.desktop.dialogs()
  // The suggested name can't climb out of the folder: slashes turn into underscores and the
  // leading dots go, so '../../etc/passwd' ends as '_.._etc_passwd' in Downloads.
  expect(dialog!.options).toMatchObject({ title: 'Сохранить файл', defaultPath: join(window.home, 'Downloads', '_.._etc_passwd'), properties: ['showOverwriteConfirmation'] })

  // Revealing works for a path that was saved before. The other one is refused before anything
  // reaches the system, so a single call is on record.
  await window.invoke('reveal_file', { path })
  await expect(window.invoke('reveal_file', { path: '/etc/passwd' })).rejects.toThrow('Файл не из этого приложения')
  expect(await window.desktop.handedOver()).toEqual([`showItemInFolder ${path}`])
})

test('files opened with the app wait for the page', async ({ window }) => {
  const paths = Array.from({ length: 12 }, (_, index) => join(window.home, `${index}.txt`))
  await Promise.all(paths.map((path) => writeFile(path, 'текст')))
  await window.restart({ openedFiles: paths.slice(0, 1) })
  await window.gotoEmptyPage()
  // Takes the file the app was started with, so that the count below begins at zero.
  await window.invoke('open_files_take')

  const calls = await window.heard('app://open-files')
  for (const path of paths) await window.desktop.openFile(path)
  // Each file is announced, even those that will turn out to be too many.
  await expect.poll(calls).toHaveLength(12)
  const { files, skipped } = await window.invoke('open_files_take') as { files: { name: string; data: Uint8Array }[]; skipped: string[] }
  // One take hands over ten files at most, in the order they were opened. The remaining two come
  // back by name only, and the next take finds nothing, so skipped files aren't kept for later.
  expect(files.map(({ name, data }) => name + Buffer.from(data).toString())).toEqual(paths.slice(0, 10).map((path) => `${basename(path)}текст`))
  expect(skipped).toEqual(['10.txt', '11.txt'])
  expect(await window.invoke('open_files_take')).toEqual({ files: [], skipped: [] })
})

test('a sign-in in the browser comes back to the window', async ({ window }) => {
  await window.gotoEmptyPage()
  const results = await window.heard('oauth://result')
  const { redirect } = await window.invoke('oauth_begin') as { redirect: string }
  await window.desktop.closeWindow()

  // A wrong path is answered without using up the sign-in: the right one still works afterwards.
  expect((await fetch(new URL('/other', redirect))).status).toBe(404)
  const answer = await fetch(`${redirect}?access_token=T`)
  expect(answer.status).toBe(200)
  expect(await answer.text()).toContain('<title>Готово — Vesk Ai</title>')
  // The query becomes an object for the page, and the window closed above is shown again.
  await expect.poll(results).toEqual([{ access_token: 'T' }])
  expect(await isShown(window)).toBe(true)
})

test('one notification for each chat, and none while the user looks at the window', async ({ window }) => {
  await window.gotoEmptyPage()
  // Tells the host that the window has the focus, which is what keeps the first notification back.
  await window.invoke('app_focus')
  await window.invoke('notify_chat', { chatId: 'a', title: 'Поход' })
  expect(await window.desktop.notifications()).toEqual([])

  await window.desktop.blurWindow()
  await window.invoke('notify_chat', { chatId: 'a', title: 'Поход', kind: 'waiting' })
  await window.invoke('notify_schedule', { scheduleId: 'b', title: '', body: 'Готов обзор' })
  await window.invoke('notify_chat', { chatId: 'a', title: 'Поход' })
  // The second notice for chat 'a' replaces the first, so it now stands after 'b'. An empty title
  // falls back to the app's name, and without a kind the text says the answer is ready.
  expect(await window.desktop.notifications()).toEqual([
    { title: 'Vesk Ai', body: 'Готов обзор' }, { title: 'Поход', body: 'Ответ готов' },
  ])
  await expect(window.invoke('notify_chat', { chatId: 'a/b' })).rejects.toThrow('Некорректный чат')
  // An empty chat is refused as well, not taken for a missing one.
  await expect(window.invoke('notify_schedule', { scheduleId: 'b', chatId: '' })).rejects.toThrow('Некорректный чат')
})

test('menus act, and a page with unfinished work is left only when the user agrees', async ({ window }) => {
  await window.gotoEmptyPage()
  const opened = await window.heard('app://open-settings')
  await window.desktop.closeWindow()
  await window.desktop.clickMenu('Файл', 'Настройки…')
  expect(await isShown(window)).toBe(true)
  expect(await opened()).toEqual([null])

  await window.startUnfinishedWork()
  await window.desktop.closeWindow()
  // The question appears while the window is hidden, so the window is brought back along with it.
  await window.desktop.clickTray('Выйти')
  await expect.poll(async () => (await window.desktop.dialogs()).length).toBe(1)
  expect(await isShown(window)).toBe(true)
  // The open question doesn't block hiding the window again.
  await window.desktop.closeWindow()
  await expect.poll(() => isShown(window)).toBe(false)
  await window.desktop.answerDialog(0)
})

test('the context menu offers what lies under the pointer', async ({ window }) => {
  // Null stands for no menu at all, and a dash for the line between groups.
  const labels = async (facts: object) => (await window.desktop.openContextMenu(facts))?.map(({ label }) => label) ?? null
  expect(await labels({})).toBe(null)
  expect(await labels({ misspelledWord: 'првет', dictionarySuggestions: ['привет', 'завет'], isEditable: true }))
    .toEqual(['привет', 'завет', 'Запомнить написание', '—', 'Вырезать', 'Скопировать', 'Вставить', 'Выбрать все'])
  // A link of this scheme adds no entry, so only the image's own is left.
  expect(await labels({ linkURL: 'file:///etc/passwd', mediaType: 'image', hasImageContents: true })).toEqual(['Скопировать изображение'])
  expect(await labels({ linkURL: 'https://example.com/', selectionText: 'a' })).toEqual(['Скопировать', '—', 'Скопировать адрес ссылки'])

  const copied = await window.heard('app://copy-link')
  // A link within the app has its own label and is copied by the page, which is told only the part
  // after the host: '/chat/5?a#b'.
  await window.desktop.openContextMenu({ linkURL: 'app://vesk/chat/5?a#b' })
  await window.desktop.clickContextMenu('Скопировать ссылку')
  await expect.poll(copied).toEqual(['/chat/5?a#b'])
})
