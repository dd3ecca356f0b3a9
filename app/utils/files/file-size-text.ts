/*
 * Writes a byte count in bytes, kilobytes or megabytes, through the given translator or the
 * Russian templates.
 */
import { fillText, type Translate } from '~/utils/kit/translate'

const RUSSIAN = { bytes: '{n} Б', kb: '{n} КБ', mb: '{int},{frac} МБ' }

/** A file's size in the catalogs' words; in Russian without them. */
export function fileSizeText(bytes: number, translate?: Translate): string {
  const say = (unit: keyof typeof RUSSIAN, named: Record<string, unknown>) => translate ? translate(`feed.size.${unit}`, named) : fillText(RUSSIAN[unit], named)
  if (bytes < 1024) return say('bytes', { n: bytes })
  // Rounding can reach 1024: 1048575 bytes are still '1024 КБ'.
  if (bytes < 1048576) return say('kb', { n: Math.round(bytes / 1024) })
  // Split at the dot, so that the wording sets its own decimal mark.
  const [int, frac] = (bytes / 1048576).toFixed(1).split('.')
  return say('mb', { int, frac })
}
