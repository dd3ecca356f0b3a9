import { buildApiOptions, useApiToken } from '~/composables/service/requestOptions'
import type { PreviewDocument } from '~/utils/files/preview-document'
import { downloadBlob } from '~/utils/files/download-blob'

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
