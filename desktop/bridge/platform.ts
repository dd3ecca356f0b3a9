/*
 * Tells which system this is and reads a Linux release file of `KEY=value` lines; a file that
 * can't be read counts as empty.
 */
import { readFile } from 'node:fs/promises'

export const IS_LINUX = process.platform === 'linux'

/** This system's name in texts for people and for the model. */
export const PLATFORM_LABEL = IS_LINUX ? 'Linux' : 'Mac'

export async function linuxRelease(file = '/etc/os-release'): Promise<{ name: string | null; version: string | null }> {
  const text = await readFile(file, 'utf8').catch(() => '')
  const valueOf = (key: string) => {
    const line = text.split('\n').find((each) => each.startsWith(`${key}=`))
    // An empty value becomes null, so that `??` below passes from `PRETTY_NAME` to `NAME`.
    return line ? unquote(line.slice(key.length + 1).trim()) || null : null
  }
  return { name: valueOf('PRETTY_NAME') ?? valueOf('NAME'), version: valueOf('VERSION_ID') }
}

function unquote(value: string): string {
  // A lone quote mark is no pair and stays.
  const isQuoted = value.length > 1 && /^["']/.test(value) && value.at(-1) === value[0]
  return isQuoted ? value.slice(1, -1) : value
}
