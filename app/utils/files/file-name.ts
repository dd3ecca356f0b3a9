/** `pdf` of Report.PDF; nothing for a name without a dot. */
export function extensionOf(name = ''): string {
  const pieces = name.split('.')
  return pieces.length > 1 ? pieces.at(-1)!.toLowerCase() : ''
}
