import type { FeedFileBlock, FeedMessage } from '~/utils/feed/records'
import { type ArtifactRef, detectPreviewKind, toDocumentRef } from '~/utils/files/preview-document'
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

/** The file as the panel beside the chat shows it; nothing for one without a preview. */
export function fileBlockDocument({ id, name, doc, mime, size, url, fileId, artifact }: FeedFileBlock): PanelDoc | null {
  const file = { id: fileId, url, name, mime_type: mime, size, artifact }
  const remote = toDocumentRef(file)
  const kind = detectPreviewKind(file)
  if (!remote || !kind || kind === 'app') return null
  const title = artifact?.app_title
  return { key: id, name: title || name, doc: title ? 'app' : doc, size, remote }
}
