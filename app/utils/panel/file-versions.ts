import type { FeedFileBlock, FeedMessage } from '~/utils/feed/records'
import { documentKind } from '~/utils/files/document-kind'
import { type ArtifactRef, detectPreviewKind, type PreviewDocument, toDocumentRef } from '~/utils/files/preview-document'
import type { PanelDoc } from '~/utils/panel/panel-view'

/** A file that the assistant keeps in the chat, as one answer left it. */
export type FileVersion = FeedFileBlock & { url: string; artifact: ArtifactRef }

/** Block id → the file's versions, oldest first. */
export type FileVersions = Map<string, FileVersion[]>

export function collectFileVersions(messages: FeedMessage[]): FileVersions {
  const files: FileVersions = new Map()
  for (const block of messages.flatMap((message) => message.role === 'assistant' ? message.blocks : [])) {
    if (block.kind !== 'file' || !block.artifact || !block.url) continue
    const versions = files.get(block.id) ?? []
    if (versions.some(({ artifact }) => artifact.version === block.artifact!.version)) continue
    files.set(block.id, [...versions, block as FileVersion].sort((one, other) => one.artifact.version - other.artifact.version))
  }
  return files
}

/** The newest version of every file that is an app. */
export function newestApps(files: FileVersions): Map<string, FileVersion> {
  return new Map([...files].flatMap(([id, versions]) => {
    const newest = versions.at(-1)!
    return newest.artifact.app_title ? [[id, newest]] : []
  }))
}

export function fileBlockDocument({ id, name, mime, size, url, fileId, artifact }: FeedFileBlock): PanelDoc | null {
  const remote = toDocumentRef({ id: fileId, url, name, mime_type: mime, size, artifact })
  return remote && panelDocument(id, remote)
}

/** A stored file as the panel beside the chat shows it; nothing for one without a preview. */
export function panelDocument(key: string, remote: PreviewDocument): PanelDoc | null {
  const kind = detectPreviewKind(remote)
  if (!kind || kind === 'app') return null
  const title = remote.artifact?.app_title
  return { key, name: title || remote.name, doc: title ? 'app' : documentKind(remote.name, remote.mime_type), size: remote.size ?? 0, remote }
}
