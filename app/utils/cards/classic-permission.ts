/*
 * Supplies the Russian wording for the notes that `permissionQuestion` picks by name, and for the
 * two labels before a reason.
 */
import type { PermissionNote } from '~/utils/cards/permission'
import { russianPluralRule } from '~/utils/kit/plural'
import { fillText } from '~/utils/kit/translate'

/**
 * The `Record` type makes a new `PermissionNote` without a text here a type error.
 */
const TEXTS: Record<PermissionNote | 'why' | 'whyAsking', string> = {
  why: 'Зачем:',
  whyAsking: 'Почему спрашиваю:',
  sensitive: 'Рекомендуем сделать это самому — вкладка открыта.',
  credentials: 'Значение, которое вы написали в чат, останется в истории диалога.',
  site: 'Ассистент будет видеть страницы этого сайта в своих вкладках и действовать в них под вашим входом. Отозвать разрешение можно в меню Vesk Chrome.',
  level: 'Команда выполнится со всеми вашими правами, вне папки отката нет.',
  admin: 'Права администратора нужно будет ещё подтвердить на самом компьютере — в окне Vesk или в терминале vesk-code.',
  timeout: 'Если не ответить за 5 минут, ассистент получит отказ и продолжит без этого действия.',
  batch: 'Решение применится ко всем {n} {requests}.',
}

/** The words around a question in the `classic` design; `next` has them in its catalog under the same names. */
export function classicPermissionText(text: keyof typeof TEXTS, count: number): string {
  // Both values are passed for any text, but `batch` alone has places for them. The noun follows
  // the Russian plural: 2 gives `запросам`, 21 gives `запросу`.
  return fillText(TEXTS[text], { n: count, requests: russianPluralRule(count, 3) === 0 ? 'запросу' : 'запросам' })
}
