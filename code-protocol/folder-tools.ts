/*
 * Describes the tools that work on a connected folder, and the device's own profile, as pairs of
 * zod schemas: one for a call's parameters, one for its result. Parsing the parameters refuses
 * values out of range and fills in defaults, so the code behind it gets a complete record. Paths
 * in parameters go through `WorkspacePath`, while the results' own paths are plain strings. Each
 * type is inferred from the schema of the same name and changes with it.
 */
import { z } from 'zod'
import { DeviceEnvironment } from './environment.ts'
import { amount, count, sha256 } from './fields.ts'
import { InstructionFile } from './instructions.ts'
import { WorkspacePath } from './paths.ts'

const truncated = z.boolean()
/** Rule files of directories that the call enters first within its turn. */
const instructions = z.array(InstructionFile).optional()

/**
 * A depth of 0 or 4 is refused, not moved into range; an absent one becomes 1.
 */
export const ListDirParams = z.object({
  path: WorkspacePath.optional(),
  depth: z.int().min(1).max(3).default(1),
})
/**
 * This is the parsed form, so `depth` is required here: code that builds the record by hand must
 * give it, though a call may leave it out.
 */
export type ListDirParams = z.infer<typeof ListDirParams>
export const ListDirResult = z.object({
  entries: z.array(z.object({
    path: z.string(),
    type: z.enum(['file', 'dir', 'symlink']),
    size: count.optional(),
    mtime: z.int().optional(),
  })),
  truncated,
  instructions,
})
export type ListDirResult = z.infer<typeof ListDirResult>

/** `offset` counts lines from 0. */
export const ReadFileParams = z.object({
  path: WorkspacePath,
  offset: count.default(0),
  limit: amount.optional(),
})
export type ReadFileParams = z.infer<typeof ReadFileParams>
export const ReadFileResult = z.object({
  content: z.string(),
  totalLines: count,
  encoding: z.enum(['utf-8', 'binary']),
  truncated,
  instructions,
})
export type ReadFileResult = z.infer<typeof ReadFileResult>

/**
 * An absent `limit` stays absent, since the schema sets neither a default nor a ceiling.
 */
export const FindFilesParams = z.object({
  glob: z.string().min(1).max(1024),
  limit: amount.optional(),
})
export type FindFilesParams = z.infer<typeof FindFilesParams>
export const FindFilesResult = z.object({ paths: z.array(z.string()), truncated })
export type FindFilesResult = z.infer<typeof FindFilesResult>

export const SearchFilesParams = z.object({
  pattern: z.string().min(1).max(1024),
  glob: z.string().max(1024).optional(),
  caseSensitive: z.boolean().default(false),
  limit: amount.optional(),
})
export type SearchFilesParams = z.infer<typeof SearchFilesParams>
export const SearchFilesResult = z.object({
  matches: z.array(z.object({ path: z.string(), line: amount, text: z.string() })),
  truncated,
})
export type SearchFilesResult = z.infer<typeof SearchFilesResult>

/**
 * Takes no fields but still needs an object: undefined is refused, and unknown keys are dropped.
 */
export const GitStatusParams = z.object({})
export type GitStatusParams = z.infer<typeof GitStatusParams>
/**
 * `branch` can be null but not absent, while `truncated` can be absent but not null.
 */
export const GitStatusResult = z.object({
  branch: z.string().nullable(),
  ahead: count,
  behind: count,
  files: z.array(z.object({ path: z.string(), status: z.string() })),
  /** There are more files than these. */
  truncated: truncated.optional(),
})
export type GitStatusResult = z.infer<typeof GitStatusResult>

export const GitDiffParams = z.object({
  path: WorkspacePath.optional(),
  staged: z.boolean().default(false),
})
export type GitDiffParams = z.infer<typeof GitDiffParams>
export const GitDiffResult = z.object({ diff: z.string(), truncated })
export type GitDiffResult = z.infer<typeof GitDiffResult>

export const DeviceInfoParams = z.object({ refresh: z.boolean().default(false) })
export type DeviceInfoParams = z.infer<typeof DeviceInfoParams>
/**
 * The same schema object, not a copy: a field added to the device's profile becomes part of this
 * result too.
 */
export const DeviceInfoResult = DeviceEnvironment
export type DeviceInfoResult = z.infer<typeof DeviceInfoResult>

/** The bytes themselves travel as `blob.chunk` frames ahead of the result. */
export const ImportFileParams = z.object({ path: WorkspacePath })
export type ImportFileParams = z.infer<typeof ImportFileParams>
export const ImportFileResult = z.object({
  path: z.string(),
  name: z.string(),
  size: count,
  sha256,
  mime: z.string(),
})
export type ImportFileResult = z.infer<typeof ImportFileResult>
export const ImportedBlob = z.object({ id: z.string(), size: count, sha256: z.string() })
export type ImportedBlob = z.infer<typeof ImportedBlob>

/** `pages` is for PDF ("5", "3-10"), `offset` for DOCX, `range` for spreadsheets; `query` searches. */
export const ReadFolderDocumentParams = z.object({
  path: WorkspacePath,
  pages: z.string().max(32).optional(),
  offset: count.optional(),
  range: z.string().max(256).optional(),
  query: z.string().min(1).max(256).optional(),
})
export type ReadFolderDocumentParams = z.infer<typeof ReadFolderDocumentParams>
/**
 * One flat shape serves all formats, and the schema doesn't tie the optional fields to `format`,
 * so a reader must allow for each being absent. `nextPage` and `nextOffset` can't be 0, but the
 * totals can.
 */
export const ReadFolderDocumentResult = z.object({
  format: z.enum(['pdf', 'docx', 'spreadsheet', 'search']),
  content: z.string(),
  totalPages: count.optional(),
  nextPage: amount.optional(),
  totalChars: count.optional(),
  nextOffset: amount.optional(),
  matches: count.optional(),
  searched: count.optional(),
  notes: z.array(z.string()).optional(),
  truncated,
})
export type ReadFolderDocumentResult = z.infer<typeof ReadFolderDocumentResult>

export const WriteFileParams = z.object({
  path: WorkspacePath,
  content: z.string(),
  createDirs: z.boolean().default(false),
})
export type WriteFileParams = z.infer<typeof WriteFileParams>
export const WriteFileResult = z.object({ bytesWritten: count, created: z.boolean() })
export type WriteFileResult = z.infer<typeof WriteFileResult>

/**
 * `oldString` can't be empty, since empty text would match at every position. An empty `newString`
 * is allowed and deletes the match.
 */
export const EditFileParams = z.object({
  path: WorkspacePath,
  oldString: z.string().min(1),
  newString: z.string(),
  replaceAll: z.boolean().default(false),
})
export type EditFileParams = z.infer<typeof EditFileParams>
/**
 * `replacements` is at least 1, so an edit that replaced nothing doesn't fit this result and has
 * to be reported as an error.
 */
export const EditFileResult = z.object({ replacements: amount, diff: z.string() })
export type EditFileResult = z.infer<typeof EditFileResult>

/** The bytes to save came as `blob.chunk` frames ahead of the call. */
export const SaveToFolderParams = z.object({
  path: WorkspacePath,
  overwrite: z.boolean().default(false),
  size: count,
  sha256,
})
export type SaveToFolderParams = z.infer<typeof SaveToFolderParams>
export const SaveToFolderResult = z.object({ path: z.string(), bytesWritten: count, created: z.boolean() })
export type SaveToFolderResult = z.infer<typeof SaveToFolderResult>

export const CheckpointListParams = z.object({ chatId: z.string().max(200).optional() })
export type CheckpointListParams = z.infer<typeof CheckpointListParams>
export const CheckpointInfo = z.object({
  id: z.string(),
  kind: z.enum(['turn', 'restore']),
  chatId: z.string().optional(),
  turnId: z.string().optional(),
  createdAt: z.string(),
  /** Too large for the checkpoint: a restore does not bring them back. */
  skipped: z.array(z.string()),
})
export type CheckpointInfo = z.infer<typeof CheckpointInfo>
/**
 * `available` is apart from the list, so that having no checkpoints yet can be told from not being
 * able to have them.
 */
export const CheckpointListResult = z.object({ available: z.boolean(), checkpoints: z.array(CheckpointInfo) })
export type CheckpointListResult = z.infer<typeof CheckpointListResult>

export const CheckpointRestoreParams = z.object({ id: z.string().min(1).max(300) })
export type CheckpointRestoreParams = z.infer<typeof CheckpointRestoreParams>
/**
 * `changedTotal` is a count of its own, so `changed` may list fewer paths than it says; the schema
 * doesn't compare the two.
 */
export const CheckpointRestoreResult = z.object({
  /** The state just before the restore: restoring it undoes the restore. */
  undoId: z.string(),
  changed: z.array(z.string()),
  changedTotal: count,
  skipped: z.array(z.string()),
})
export type CheckpointRestoreResult = z.infer<typeof CheckpointRestoreResult>
