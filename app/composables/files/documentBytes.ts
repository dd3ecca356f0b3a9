import { buildApiOptions, useApiToken } from '~/composables/service/requestOptions'
import { downloadBlob } from '~/utils/files/download-blob'
import type { PreviewDocument } from '~/utils/files/preview-document'
import { isRemoteFilePlaceholder, remoteFileRef } from '~/utils/files/remote-file'

/** The bytes of a document; a failure reaches the caller. */
export async function fetchDocumentBytes({ id, url, auth }: PreviewDocument, signal?: AbortSignal): Promise<ArrayBuffer> {
  const options = { responseType: 'arrayBuffer', retry: 0, signal } as const
  if (auth === 'chat') return $fetch<ArrayBuffer, string>(url, { ...options, headers: { Authorization: `Bearer ${useApiToken().value ?? ''}` } })
  try {
    return await $fetch<ArrayBuffer, string>(url, options)
  } catch (failure) {
    if (!id || signal?.aborted) throw failure
    return $fetch<ArrayBuffer, string>(`/file/${id}`, { ...buildApiOptions(), ...options })
  }
}

/** Saves a document as a file; one that can't be fetched opens in a window of its own. */
export async function downloadOrOpenDocument(document: PreviewDocument): Promise<void> {
  try {
    const bytes = await fetchDocumentBytes(document)
    downloadBlob(new Blob([bytes], { type: document.mime_type }), document.name || 'document')
  } catch {
    window.open(document.url, '_blank', 'noopener')
  }
}

/** For whoever knows a file of the service but no document, such as the picture viewer. */
export function downloadRemoteFile(file: { url: string; id?: string | number | null; name?: string; mime?: string; auth?: 'chat' }, fallbackName: string): Promise<void> {
  const { url, id, name, mime, auth } = file
  return downloadOrOpenDocument({ ...(id && { id: String(id) }), url, name: name || fallbackName, mime_type: mime ?? '', ...(auth && { auth }) })
}

/** Of a file of this computer or of the service. */
export async function fileBytes(file: File): Promise<ArrayBuffer> {
  return isRemoteFilePlaceholder(file) ? fetchDocumentBytes(remoteFileRef(file)) : file.arrayBuffer()
}

export async function saveFileAs(name: string, data: Blob | string): Promise<void> {
  if (typeof data === 'string') return downloadBlob(new Blob([data], { type: 'text/plain;charset=utf-8' }), name)
  if (isRemoteFilePlaceholder(data)) return downloadOrOpenDocument({ ...remoteFileRef(data), name })
  downloadBlob(data, name)
}
