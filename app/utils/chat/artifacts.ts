/*
 * Finds the versioned files in a chat's messages by the artifact path and version that their parts
 * carry. One route gathers document versions per path, to be looked up later; the other reduces
 * documents and images to one entry per path for a list. Both read the messages without changing
 * them.
 */
import type { ChatMessage, DocumentPart } from '~/utils/chat/records'

const FOLDER_WRITERS = new Set(['write_file', 'edit_file', 'save_to_folder', 'run_command'])

/** Whether a reply may have changed files in a connected folder. */
export function changesFolderFiles(message: ChatMessage): boolean {
  // The call alone counts; whether the tool succeeded isn't looked at.
  return message.content.some((part) => part.type === 'tool_call' && FOLDER_WRITERS.has(part.tool_call.name))
}

/** A document that the assistant keeps in the chat's workspace, version by version. */
export function isArtifactDocument(document: DocumentPart['document']): boolean {
  return Boolean(document.artifact?.path)
}

export type ArtifactVersions = Map<string, DocumentPart[]>

/** Every version of each of the chat's files, oldest first. */
export function collectArtifactVersions(messages: ChatMessage[]): ArtifactVersions {
  const versions: ArtifactVersions = new Map()
  for (const { content } of messages) {
    for (const part of content) {
      if (part.type !== 'document' || !isArtifactDocument(part.document)) continue
      const { path } = part.document.artifact!
      const known = versions.get(path) ?? []
      // When a version turns up twice, the part from the earlier message stays.
      if (!known.some((other) => versionOf(other) === versionOf(part))) known.push(part)
      versions.set(path, known)
    }
  }
  // Messages may bring versions out of order; latestArtifactVersion takes the last element and
  // relies on this sort.
  for (const known of versions.values()) known.sort((one, other) => versionOf(one) - versionOf(other))
  return versions
}

export function latestArtifactVersion(versions: ArtifactVersions, path: string): DocumentPart | null {
  return versions.get(path)?.at(-1) ?? null
}

export interface SharedArtifact {
  path: string
  version: number
  /** How many versions the chat has seen. */
  versions: number
  name: string
  kind: 'document' | 'image'
  url: string
  document?: DocumentPart['document']
}

/** The latest file of each path, sorted by path. */
export function listSharedArtifacts(messages: ChatMessage[]): SharedArtifact[] {
  const latest = new Map<string, SharedArtifact>()
  const seen = new Map<string, Set<number>>()
  for (const found of messages.flatMap(({ content }) => content.flatMap(sharedArtifact))) {
    const versions = seen.get(found.path) ?? new Set()
    // The set counts distinct versions: 1, 2 and 2 again make two.
    seen.set(found.path, versions.add(found.version))
    const known = latest.get(found.path)
    // On equal versions the later message wins, unlike in collectArtifactVersions.
    if (!known || found.version >= known.version) latest.set(found.path, found)
  }
  return [...latest.values()]
    .map((file) => ({ ...file, versions: seen.get(file.path)!.size }))
    .sort((one, other) => one.path.localeCompare(other.path))
}

/**
 * Gives a list of one or none, so that flatMap drops parts without an artifact path. The versions
 * value of 1 holds only until listSharedArtifacts puts the real count in.
 */
function sharedArtifact(part: ChatMessage['content'][number]): SharedArtifact[] {
  const file = part.type === 'document' ? part.document : part.type === 'image' ? part.image : undefined
  if (!file?.artifact?.path) return []
  const { path, version } = file.artifact
  return [{
    path, version, versions: 1, name: file.name || path, url: file.url ?? '',
    kind: part.type === 'document' ? 'document' : 'image',
    ...(part.type === 'document' && { document: part.document }),
  }]
}

/**
 * Needs a document that has an artifact; callers check with isArtifactDocument first.
 */
function versionOf({ document }: DocumentPart): number {
  return document.artifact!.version
}
