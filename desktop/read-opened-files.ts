/*
 * Reads opened files into memory for the page, one after another and in the order given. Each path
 * ends up either in files, with its content and a type guessed from the extension, or in skipped,
 * by its base name. A file that can't be read doesn't fail the whole call.
 */
import { readFile, stat } from 'node:fs/promises'
import { basename, extname } from 'node:path'

export interface OpenedFiles {
  files: { name: string; type: string; data: Uint8Array }[]
  /** Names of what could not be taken: folders, files too large or too many. */
  skipped: string[]
}

const MAX_FILES = 10
const MAX_FILE_BYTES = 100 * 1024 * 1024

const OFFICE = 'application/vnd.openxmlformats-officedocument'
const OPEN_DOCUMENT = 'application/vnd.oasis.opendocument'
/**
 * A Map holds no inherited keys, so an extension such as "constructor" finds nothing.
 */
const MEDIA_TYPES = new Map(Object.entries({
  pdf: 'application/pdf',
  doc: 'application/msword',
  docx: `${OFFICE}.wordprocessingml.document`,
  xls: 'application/vnd.ms-excel',
  xlsx: `${OFFICE}.spreadsheetml.sheet`,
  ppt: 'application/vnd.ms-powerpoint',
  pptx: `${OFFICE}.presentationml.presentation`,
  odt: `${OPEN_DOCUMENT}.text`,
  ods: `${OPEN_DOCUMENT}.spreadsheet`,
  odp: `${OPEN_DOCUMENT}.presentation`,
  rtf: 'application/rtf',
  epub: 'application/epub+zip',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  heic: 'image/heic',
  bmp: 'image/bmp',
  tif: 'image/tiff',
  tiff: 'image/tiff',
  svg: 'image/svg+xml',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  mp4: 'video/mp4',
  mov: 'video/quicktime',
  zip: 'application/zip',
}))

export async function readOpenedFiles(paths: string[]): Promise<OpenedFiles> {
  const taken: OpenedFiles = { files: [], skipped: [] }
  for (const path of paths) {
    const name = basename(path)
    // Only files taken count towards the limit. Once there are ten, the rest are skipped without
    // touching the disk.
    const data = taken.files.length < MAX_FILES ? await readWhole(path) : undefined
    // An empty file is still taken, since an empty buffer is truthy. For "отчёт.PDF" the key is
    // "pdf"; an unknown extension gives an empty type.
    if (data) taken.files.push({ name, type: MEDIA_TYPES.get(extname(name).slice(1).toLowerCase()) ?? '', data })
    else taken.skipped.push(name)
  }
  return taken
}

async function readWhole(path: string): Promise<Uint8Array | undefined> {
  try {
    const found = await stat(path)
    // The size is checked before reading, so a huge file never gets loaded; exactly 100 MiB still
    // passes.
    if (found.isFile() && found.size <= MAX_FILE_BYTES) return await readFile(path)
  } catch {
    // The page tells the user which names are missing.
  }
}
