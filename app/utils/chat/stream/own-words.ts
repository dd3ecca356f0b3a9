/*
 * Gives the wording for notices such as a stop or a lost connection, looked up by a short key. The
 * keys of the Russian table also define the type, so a new entry there is accepted everywhere at
 * once.
 */
import { translated, type Translate } from '~/utils/kit/translate'

/** What stands in a reply without being the assistant's: mostly why it ended before its time. */
const RUSSIAN = {
  failed: 'не удалось ответить из-за внутренней ошибки',
  permissionNotSaved: 'не удалось сохранить запрос разрешения — попробуйте ещё раз',
  permissionExpired: 'запрос разрешения устарел — отправьте сообщение заново',
  resumeFailed: 'не удалось возобновить ответ — проверьте сеть и попробуйте ещё раз',
  nothingToContinue: 'продолжить с места обрыва не получится — сделанное не сохранилось; можно повторить ответ заново',
  continueFailed: 'не удалось продолжить ответ — проверьте сеть и попробуйте ещё раз',
  connectionLost: 'соединение потеряно — проверьте сеть и попробуйте ещё раз',
  historyUnreadable: 'соединение потеряно — обновите страницу, чтобы увидеть ответ целиком',
  stopped: 'ответ остановлен пользователем',
  unfinished: 'Упс!',
}

export type OwnWords = keyof typeof RUSSIAN

/**
 * For `stopped` it passes on the key `feed.ownWords.stopped` with the Russian text beside it, so
 * renaming an entry changes its translation key too.
 */
export function ownWords(key: OwnWords, translate?: Translate): string {
  return translated(`feed.ownWords.${key}`, RUSSIAN[key], translate)
}
