const MAX_NAME_LENGTH = 200
const MAX_EXTENSION_LENGTH = 8

/** A name that means one file in one folder, whatever the page asked for. */
export function cleanFileName(name: unknown): string {
  if (typeof name !== 'string') return 'file'
  return name
    // oxlint-disable-next-line no-control-regex
    .replace(/[/\\:\u0000-\u001f\u007f]/g, '_')
    .replace(/^\.+/, '')
    .trim()
    .slice(0, MAX_NAME_LENGTH) || 'file'
}

/** The save dialog keeps the extension of the one filter that it offers, so the user can't lose it. */
export function extensionFilter(fileName: string): { name: string; extensions: string[] }[] {
  const extension = /\.([^.]+)$/.exec(fileName)?.[1] ?? ''
  if (!extension || extension.length > MAX_EXTENSION_LENGTH) return []
  return [{ name: extension.toUpperCase(), extensions: [extension] }]
}
