import type { PreviewDocument } from '~/utils/files/preview-document'

/** The one document that is shown beside the chat. */
export function useDocumentPreview() {
  const current = useState<PreviewDocument | null>('document-preview', () => null)
  /** The user chose this document: a newer version doesn't take its place. */
  const pinned = useState('document-preview-pinned', () => false)

  function show(document: PreviewDocument, { pin = false } = {}) {
    current.value = document
    pinned.value = pin
  }

  function close() {
    current.value = null
    pinned.value = false
  }

  return {
    current, pinned, show, close,
    open: (document: PreviewDocument) => show(document, { pin: true }),
    isOpen: (url: string) => current.value?.url === url,
  }
}
