/*
 * Shows system notifications for chats and scheduled tasks at the page's request. Both commands
 * check their ids, build a path of the app from them and pass it to showNotification. A click
 * brings the main window up and then emits that path, so the page can go there.
 */
import { Notification } from 'electron'
import { command, emit, stringArg } from './commands.ts'
import { APP_NAME } from './identity.ts'
import { getMainWindow, showMainWindow } from './main-window.ts'

const MAX_TITLE_LENGTH = 120
const MAX_BODY_LENGTH = 300
/**
 * Ids become part of a path, so slashes, dots and the empty string are refused.
 */
const VALID_ID = /^[\w-]{1,64}$/

/** One notification for each screen that a click opens. */
const shown = new Map<string, Notification>()

/** Tells the user of something that a screen of the app has; nothing while they look at the app. */
export function showNotification(path: string, title: string, body: string): void {
  const window = getMainWindow()
  // A window that is visible but lacks the focus still gets the notification.
  if (window?.isVisible() && window.isFocused()) return
  if (!Notification.isSupported()) return

  shown.get(path)?.close()
  const notification = new Notification({ title: title.slice(0, MAX_TITLE_LENGTH) || APP_NAME, body })
  notification.on('click', () => {
    showMainWindow()
    emit('app://navigate', path)
  })
  notification.on('close', () => {
    // A replaced notification may report its closing after its successor is stored; without the
    // comparison it would remove the newer entry.
    if (shown.get(path) === notification) shown.delete(path)
  })
  shown.set(path, notification)
  notification.show()
}

command('notify_chat', (args) => {
  const chatId = checkId(stringArg(args, 'chatId'), 'Некорректный чат')
  showNotification(`/chat/${chatId}`, textOf(args.title), args.kind === 'waiting' ? 'Ассистент ждёт вашего решения' : 'Ответ готов')
})

command('notify_schedule', (args) => {
  const scheduleId = checkId(stringArg(args, 'scheduleId'), 'Некорректная задача')
  const path = args.chatId == null ? `/tasks/${scheduleId}` : `/chat/${checkId(args.chatId, 'Некорректный чат')}`
  showNotification(path, textOf(args.title), textOf(args.body).slice(0, MAX_BODY_LENGTH))
})

function checkId(id: unknown, refusal: string): string {
  if (typeof id !== 'string' || !VALID_ID.test(id)) throw new Error(refusal)
  return id
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}
