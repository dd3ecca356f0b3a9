/*
 * Stores files in memory and serves them back, whole or in pieces. Uploads, and other areas
 * through `storeFile`, add to one list; routes find a file there by id. JSON answers carry the
 * record without the bytes, which go out only through `download`.
 */
import { extname } from 'node:path'
import { type Answer, answer, type Area, type Call, found, kept } from '../area.ts'
import type { Service } from '../service.ts'
import { paintLandscape } from '../pictures.ts'

export interface StoredFile {
  id: number
  name: string
  mime_type: string
  size: number
  url: string
  preview: { url: string } | null
  width?: number
  height?: number
  created_at: string
  /**
   * The content stays in memory with the record, so `fileRecord` has to strip it from answers.
   */
  bytes: Buffer
  /** The user's own upload: the file library lists it. */
  isUpload: boolean
  /** The chat whose assistant wrote it. */
  chat_id?: string
}

export const files = kept((): StoredFile[] => [])

/** Puts a file into the storage. Its record is what messages carry. */
export function storeFile(service: Service, name: string, mimeType: string, content: Uint8Array | string, more: Partial<StoredFile> = {}): StoredFile {
  const bytes = Buffer.from(content)
  // The first file gets 101, later ones the highest id plus one.
  const id = Math.max(100, ...files(service).map((file) => file.id)) + 1
  // The extension doesn't matter for the lookup: `parseInt` reads `101.png` as 101.
  const url = `${service.endpoints.host.storageUrl}/files/${id}${extname(name)}`
  // `more` is spread last, so a caller can override any field, such as `isUpload` or `preview`.
  const file: StoredFile = {
    id, name, mime_type: mimeType, size: bytes.length, url, preview: null, ...pngSize(bytes), created_at: service.now().toISOString(), bytes, isUpload: false, ...more,
  }
  files(service).push(file)
  return file
}

/** A file's record without its bytes. */
export function fileRecord({ bytes: _bytes, isUpload: _isUpload, chat_id: _chat, ...record }: StoredFile) {
  return record
}

export default {
  user: {
    'POST /files': async (call) => ({ data: fileRecord(await upload(call)) }),
    'POST /chats/:id/files': async (call) => ({ data: fileRecord(await upload(call)) }),
    'GET /files': ({ service, query }) => {
      const search = query.get('search')?.toLowerCase() ?? ''
      const types = query.getAll('mime[]')
      // A missing `before_id` becomes `Infinity`, which means the first page.
      const before = Number(query.get('before_id')) || Infinity
      const matching = files(service).filter((file) => file.isUpload && file.id < before && file.name.toLowerCase().includes(search) && (!types.length || types.includes(file.mime_type)))
      // `filter` has made a new array, so reversing it leaves the storage in order. A page holds
      // up to 30 files, the latest first.
      return { data: matching.reverse().slice(0, 30).map(fileRecord) }
    },
    'GET /file/:id': (call) => download(call, found(files(call.service).find(({ id }) => id === Number(call.params.id)), 'Такого файла нет')),
  },
  site: {
    // Found pictures come through the site, so that their hosts don't see the user.
    'GET /api/search-image': ({ query }) => answer(200, paintLandscape(query.get('url') ?? '', 480, 320), { 'Content-Type': 'image/png' }),
    'GET /storage/files/:file': (call) => download(call, found(files(call.service).find(({ id }) => id === parseInt(call.params.file!)), 'Такого файла нет')),
  },
} satisfies Area

async function upload(call: Call): Promise<StoredFile> {
  const file = found(await call.file('file'), 'Файл не пришёл')
  // A file without a type is stored as plain binary.
  return storeFile(call.service, file.name, file.type || 'application/octet-stream', new Uint8Array(await file.arrayBuffer()), { isUpload: true })
}

/** Players ask for pieces: `Range: bytes=0-`. */
function download({ headers }: Call, { bytes, mime_type: type }: StoredFile): Answer {
  const common = { 'Content-Type': type, 'Accept-Ranges': 'bytes' }
  // A missing header or another form, such as several ranges, leaves both ends empty, and the
  // whole file is sent.
  const [, from, to] = headers.range?.match(/^bytes=(\d*)-(\d*)$/) ?? []
  if (!from && !to) return answer(200, bytes, { ...common, 'Content-Length': String(bytes.length) })
  // `bytes=-500` asks for the last 500 bytes: in a file of 2000 that is 1500 to 1999.
  const start = from ? Number(from) : Math.max(0, bytes.length - Number(to))
  const end = from && to ? Math.min(Number(to), bytes.length - 1) : bytes.length - 1
  // A start past the end can't be served. An empty file gets here too, since its `end` is -1.
  if (start > end) return answer(416, '', { 'Content-Range': `bytes */${bytes.length}` })
  // `subarray` leaves out its end and the header includes it: `bytes=0-99` sends 100 bytes.
  return answer(206, bytes.subarray(start, end + 1), { ...common, 'Content-Range': `bytes ${start}-${end}/${bytes.length}`, 'Content-Length': String(end - start + 1) })
}

function pngSize(bytes: Buffer): { width?: number; height?: number } {
  // A PNG has its name in bytes 1 to 3, and its width and height as big-endian numbers at 16 and
  // 20. Other content gets no size.
  return bytes.subarray(1, 4).toString('latin1') === 'PNG' ? { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) } : {}
}
