export const fileNames = ['a.txt', 'b.txt', 'c.txt', 'sub/a.txt', 'sub/b.txt', 'sub/c.txt', 'книга.txt']

const LINES = 4000

/** A text that shows whether all of it is there: every line says the same. */
export function pageOf(path: string, version: string): string {
  return `${path} ${version}\n`.repeat(LINES)
}

export function isWholePage(text: string): boolean {
  const lines = text.split('\n')
  return lines.length === LINES + 1 && lines.pop() === '' && lines.every((line) => line === lines[0])
}
