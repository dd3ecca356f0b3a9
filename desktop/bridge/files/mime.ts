/*
 * Tells a file's MIME type from the extension of its name alone, without looking at the content;
 * what the table doesn't know is `application/octet-stream`.
 */
import { extname } from 'node:path'

/**
 * The start that the three types for `.docx`, `.xlsx` and `.pptx` share.
 */
const OFFICE = 'application/vnd.openxmlformats-officedocument'

/**
 * Keys need their dot and lower case, as the lookup asks for them so; `.PDF` as a key would never
 * be found.
 */
const MIME_TYPES: Record<string, string> = {
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.heic': 'image/heic',
  '.svg': 'image/svg+xml',
  '.tif': 'image/tiff',
  '.tiff': 'image/tiff',
  '.docx': `${OFFICE}.wordprocessingml.document`,
  '.doc': 'application/msword',
  '.xlsx': `${OFFICE}.spreadsheetml.sheet`,
  '.xls': 'application/vnd.ms-excel',
  '.pptx': `${OFFICE}.presentationml.presentation`,
  '.ppt': 'application/vnd.ms-powerpoint',
  '.odt': 'application/vnd.oasis.opendocument.text',
  '.ods': 'application/vnd.oasis.opendocument.spreadsheet',
  '.rtf': 'application/rtf',
  '.csv': 'text/csv',
  '.tsv': 'text/tab-separated-values',
  '.txt': 'text/plain',
  '.md': 'text/markdown',
  '.html': 'text/html',
  '.htm': 'text/html',
  '.json': 'application/json',
  '.xml': 'application/xml',
  '.yaml': 'application/x-yaml',
  '.yml': 'application/x-yaml',
  '.zip': 'application/zip',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.m4a': 'audio/mp4',
  '.mp4': 'video/mp4',
  '.mov': 'video/quicktime',
  '.webm': 'video/webm',
  '.mkv': 'video/x-matroska',
}

/**
 * `extname('.pdf')` is empty, but `extname('a.pdf')` is `.pdf`; the added letter changes no other
 * extension. Only the last one counts: `a.tar.gz` is looked up as `.gz`.
 */
export function mimeByName(name: string): string {
  // A name may be nothing but its extension.
  return MIME_TYPES[extname(`a${name}`).toLowerCase()] ?? 'application/octet-stream'
}
