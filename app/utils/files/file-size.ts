import { fillText, type Translate } from '~/utils/kit/translate'

const KILOBYTE = 1024
const MEGABYTE = 1024 * KILOBYTE
const RUSSIAN = { bytes: '{n} Б', kb: '{n} КБ', mb: '{int},{frac} МБ' }

/** A file's size in the catalogs' words; in Russian without them. */
export function fileSizeText(bytes: number, translate?: Translate): string {
  const say = (unit: keyof typeof RUSSIAN, named: Record<string, unknown>) => translate ? translate(`feed.size.${unit}`, named) : fillText(RUSSIAN[unit], named)
  if (bytes < KILOBYTE) return say('bytes', { n: bytes })
  if (bytes < MEGABYTE) return say('kb', { n: Math.round(bytes / KILOBYTE) })
  const [int, frac] = (bytes / MEGABYTE).toFixed(1).split('.')
  return say('mb', { int, frac })
}

/** With two decimals, and in Russian whatever the interface's language. */
export function fileSize(bytes: number): string {
  if (bytes >= MEGABYTE) return `${(bytes / MEGABYTE).toFixed(2)} МБ`
  if (bytes >= KILOBYTE) return `${(bytes / KILOBYTE).toFixed(2)} КБ`
  return `${Math.round(bytes)} Б`
}
