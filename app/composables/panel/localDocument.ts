import { fileBytes } from '~/composables/files/documentBytes'
import { documentKind } from '~/utils/files/document-kind'
import { filePreviewUrl, isRemoteFilePlaceholder } from '~/utils/files/remote-file'
import type { PanelDoc } from '~/utils/panel/panel-view'

const SHOWN_AS_TEXT = new Set(['md', 'txt', 'csv', 'code'])

const localKeys = new WeakMap<File, string>()
let lastKey = 0

/** A file that the user attached, as the panel beside the chat shows it. */
export async function localDocument(file: File): Promise<PanelDoc> {
  const key = localKeys.get(file) ?? `f${++lastKey}`
  localKeys.set(file, key)
  const doc = documentKind(file.name, file.type)
  return {
    key, name: file.name, doc, size: file.size,
    ...(SHOWN_AS_TEXT.has(doc) && { content: new TextDecoder().decode(await fileBytes(file)) }),
    ...(doc === 'pdf' && { url: isRemoteFilePlaceholder(file) ? file.remoteUrl : filePreviewUrl(file) }),
  }
}

/** Tells whether the panel shows this file; nothing before it was first opened. */
export function localFileKey(file: File): string | undefined {
  return localKeys.get(file)
}
