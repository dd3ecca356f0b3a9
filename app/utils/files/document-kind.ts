/*
 * Sorts files into kinds by extension and MIME type and gives each kind the letters and colour of
 * its badge. `documentKind` comes first: its result picks the entry of `DOCUMENT_BADGES`, and for
 * code and unknown files `documentBadge` puts a short extension in place of the label.
 */
import { extensionOf } from '~/utils/files/file-name'

/** What a file is to its reader. How the app can show it is its `PreviewKind`. */
export type DocumentKind = 'pdf' | 'docx' | 'xlsx' | 'pptx' | 'csv' | 'md' | 'code' | 'txt' | 'other'

/**
 * In lower case and without a dot, as `extensionOf` returns them. `other` has no entry, being the
 * fallback.
 */
const EXTENSIONS: Partial<Record<DocumentKind, string[]>> = {
  pdf: ['pdf'],
  docx: ['doc', 'docx', 'odt', 'rtf'],
  xlsx: ['xls', 'xlsx', 'ods'],
  pptx: ['ppt', 'pptx', 'odp', 'key'],
  csv: ['csv', 'tsv'],
  md: ['md', 'markdown'],
  code: [
    'ts', 'tsx', 'js', 'jsx', 'vue', 'py', 'php', 'go', 'rs', 'java', 'kt', 'swift', 'rb', 'sh', 'sql', 'json', 'yaml', 'yml', 'html', 'css', 'scss',
  ],
  txt: ['txt', 'log'],
}

const KINDS = new Map(Object.entries(EXTENSIONS).flatMap(([kind, extensions]) => extensions.map((extension) => [extension, kind as DocumentKind])))

export function documentKind(name: string, mime = ''): DocumentKind {
  // The one type that outranks the name: `report.bin` sent as PDF is `pdf`.
  if (mime === 'application/pdf') return 'pdf'
  // A known extension goes before `text/`: `table.csv` sent as text/csv is `csv`, while `notes`
  // sent as text/plain is `txt`.
  return KINDS.get(extensionOf(name)) ?? (mime.startsWith('text/') ? 'txt' : 'other')
}

const SHEET_INK = 'oklch(0.53 0.13 150)'
const PLAIN_INK = 'oklch(0.5 0.03 60)'

/** `app`: a mini-app that the assistant wrote. */
export const DOCUMENT_BADGES: Record<DocumentKind | 'app', { label: string; ink: string }> = {
  pdf: { label: 'PDF', ink: 'oklch(0.56 0.19 25)' },
  docx: { label: 'DOC', ink: 'oklch(0.52 0.16 258)' },
  xlsx: { label: 'XLS', ink: SHEET_INK },
  csv: { label: 'CSV', ink: SHEET_INK },
  pptx: { label: 'PPT', ink: 'oklch(0.6 0.16 50)' },
  md: { label: 'MD', ink: PLAIN_INK },
  txt: { label: 'TXT', ink: PLAIN_INK },
  code: { label: '</>', ink: 'oklch(0.52 0.16 290)' },
  app: { label: 'APP', ink: 'var(--accent)' },
  other: { label: 'FILE', ink: PLAIN_INK },
}

/** What a file's badge says: `PY` tells more than `</>`. */
export function documentBadge(name: string, kind: DocumentKind | 'app'): string {
  // Extensions of more than five characters don't match: `data.backup` gets `FILE`.
  const extension = kind === 'code' || kind === 'other' ? /\.([a-z0-9]{1,5})$/i.exec(name)?.[1] : undefined
  return extension?.toUpperCase() ?? DOCUMENT_BADGES[kind].label
}

/** Colour and letters of a file's tile. */
export function documentTile(name: string, mime?: string): { ink: string; letters: string } {
  const kind = documentKind(name, mime)
  return { ink: DOCUMENT_BADGES[kind].ink, letters: documentBadge(name, kind) }
}
