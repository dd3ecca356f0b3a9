const KILOBYTE = 1024
const MEGABYTE = 1024 * KILOBYTE

/** In Russian whatever the interface's language. */
export function fileSize(bytes: number): string {
  if (bytes >= MEGABYTE) return `${(bytes / MEGABYTE).toFixed(2)} МБ`
  if (bytes >= KILOBYTE) return `${(bytes / KILOBYTE).toFixed(2)} КБ`
  return `${Math.round(bytes)} Б`
}
