import { type DocumentKind, documentKind } from '~/utils/files/document-kind'

/** A file to be saved on the user's computer. */
export interface DownloadItem {
  key: string
  kind: 'image' | 'video' | 'file'
  name: string
  thumb?: string
  /** Shows a frame of itself where there is no thumb. */
  video?: string
  doc?: DocumentKind
  size?: number
  from: { url: string; id?: string | number; mime?: string } | { text: string }
}

/** A name with an extension: its own, else that of the address, else that of the fallback. */
export function downloadFileName(name: string, url: string, fallback: string): string {
  const given = name.trim()
  if (extension(given)) return given
  const path = URL.parse(url, 'https://relative.invalid')?.pathname ?? ''
  return `${given || fallback.replace(/\.[^.]*$/, '')}.${(extension(path) ?? extension(fallback) ?? '').toLowerCase()}`
}

/** Gives each file a name of its own: `photo.jpg`, `Photo (2).jpg`. Many file systems don't tell large letters from small. */
export function dedupeFileNames<Named extends { name: string }>(files: Named[]): Named[] {
  const taken = new Set<string>()
  const counts = new Map<string, number>()
  for (const file of files) {
    const { name } = file
    const wanted = name.toLowerCase()
    let count = counts.get(wanted) ?? 1
    while (taken.has(file.name.toLowerCase())) file.name = numbered(name, ++count)
    counts.set(wanted, count)
    taken.add(file.name.toLowerCase())
  }
  return files
}

/** Files in an archive may come from anybody: none may lead out of the folder in which it is unpacked, or be refused there. */
export function archiveEntryName(name: string): string {
  return name.replace(/[\\/:*?"<>|\p{Cc}]/gu, '_').replace(/[. ]+$/, '').trim() || 'file'
}

/** `vesk-2026-01-09-1205.zip` */
export function archiveFileName(now: Date): string {
  const [year, month, day, hour, minute] = [now.getFullYear(), now.getMonth() + 1, now.getDate(), now.getHours(), now.getMinutes()].map((part) => String(part).padStart(2, '0'))
  return `vesk-${year}-${month}-${day}-${hour}${minute}.zip`
}

const COMPRESSED_KINDS = new Set<DocumentKind>(['pdf', 'docx', 'xlsx', 'pptx'])

/** Packing it again would take time and save nothing. */
export function isCompressed({ kind, name, doc }: DownloadItem): boolean {
  return kind !== 'file' || COMPRESSED_KINDS.has(doc ?? documentKind(name)) || /\.(?:zip|rar|7z|gz|png|jpe?g|webp|gif|mp4|mov|webm|mp3|m4a|ogg)$/i.test(name)
}

function extension(name: string): string | undefined {
  return /\.([a-z0-9]{1,5})$/i.exec(name)?.[1]
}

function numbered(name: string, count: number): string {
  const dot = name.lastIndexOf('.')
  return dot > 0 ? `${name.slice(0, dot)} (${count})${name.slice(dot)}` : `${name} (${count})`
}
