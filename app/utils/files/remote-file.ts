import type { PreviewDocument } from '~/utils/files/preview-document'

/** Stands for a file of the service wherever files of this computer are handled. It holds no bytes, but tells its real size. */
export type RemoteFile = File & { readonly remoteUrl: string; readonly previewUrl?: string | null; readonly fileId?: string | number | null }

export interface RemoteFileRecord { name: string; mime?: string; size?: number; url: string; previewUrl?: string | null; fileId?: string | number | null }

/** A file that the user has uploaded, as the service tells of it. */
export interface StoredFile {
  id: number | string
  name: string
  mime_type: string
  /** In bytes. */
  size: number
  url: string
  preview?: { url: string } | null
  width?: number
  height?: number
  created_at?: string
}

const placeholders = new Map<string, RemoteFile>()
const localAddresses = new WeakMap<File, string>()

/** The same object for the same address, so that lists can tell which of their files was chosen. */
export function remoteFilePlaceholder({ name, mime, size = 0, url, previewUrl, fileId }: RemoteFileRecord): RemoteFile {
  const known = placeholders.get(url)
  if (known) return known
  const file = Object.defineProperties(new File([], name, { type: mime }), {
    size: { value: size }, remoteUrl: { value: url }, previewUrl: { value: previewUrl }, fileId: { value: fileId },
  }) as RemoteFile
  placeholders.set(url, file)
  return file
}

export function storedFilePlaceholder({ id: fileId, name, mime_type: mime, size, url, preview }: StoredFile): RemoteFile {
  return remoteFilePlaceholder({ name, mime, size, url, previewUrl: preview?.url, fileId })
}

export function isRemoteFilePlaceholder(file: Blob): file is RemoteFile {
  return typeof (file as Partial<RemoteFile>).remoteUrl === 'string'
}

export function remoteFileRef({ fileId, remoteUrl, name, type, size }: RemoteFile): PreviewDocument {
  return { ...(fileId && { id: String(fileId) }), url: remoteUrl, name, mime_type: type, size }
}

/** What an `<img>` or `<video>` takes. The address of a local file lives as long as the page: messages keep showing it. */
export function filePreviewUrl(file: File): string {
  if (isRemoteFilePlaceholder(file)) return file.previewUrl || file.remoteUrl
  const address = localAddresses.get(file) ?? URL.createObjectURL(file)
  localAddresses.set(file, address)
  return address
}
