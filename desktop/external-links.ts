import { shell } from 'electron'
import { command, stringArg } from './commands.ts'

const OPENED_OUTSIDE = new Set(['http:', 'https:', 'mailto:', 'tel:'])

export function opensOutside(url: string): boolean {
  return OPENED_OUTSIDE.has(URL.parse(url)?.protocol ?? '')
}

/** Hands an address to the system, but never one that could start a program or open a file. */
export async function openExternalUrl(url: string): Promise<void> {
  const parsed = URL.parse(url)
  if (!parsed) throw new Error('Некорректный адрес')
  if (!OPENED_OUTSIDE.has(parsed.protocol)) throw new Error(`Адреса ${parsed.protocol} приложение не открывает`)
  await shell.openExternal(parsed.href)
}

command('open_external', (args) => openExternalUrl(stringArg(args, 'url')))
