import { readdir } from 'node:fs/promises'

/** What the files of a folder export by default, in the order of their names. A new file joins by itself. */
export async function loadFolder<T>(folder: URL): Promise<T[]> {
  const names = (await readdir(folder)).filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts')).sort()
  return Promise.all(names.map(async (name) => ((await import(new URL(name, folder).href)) as { default: T }).default))
}
