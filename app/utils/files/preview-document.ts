import { extensionOf } from '~/utils/files/file-name'

/** How a file shows inside the app; files of no kind are offered for download. */
export type PreviewKind = 'app' | 'pdf' | 'docx' | 'pptx' | 'sheet' | 'text'

/** A file that the assistant wrote in the chat's workspace. */
export interface ArtifactRef { path: string; version: number; app_title?: string }

/** A file as the previews take it, whatever shape it came in. */
export interface PreviewDocument {
  /** The service's file id: a second way to the bytes. */
  id?: string
  url: string
  name: string
  mime_type: string
  size?: number
  artifact?: ArtifactRef & { app_id?: string }
  /** Of a running app. */
  port?: number
  /** Served by the chat service, to the signed-in user only. */
  auth?: 'chat'
}

export interface TextFormat {
  /** The grammar that colours the source. */
  language: string | null
  /** A view besides the source. */
  render: 'markdown' | 'html' | 'svg' | 'csv' | 'tsv' | null
}

export interface FileLike { id?: string | number | null; url?: string; name?: string; mime_type?: string; size?: number; artifact?: PreviewDocument['artifact'] | null }

/** A web app that the assistant runs in its cloud computer. */
export const LIVE_APP_MIME = 'application/x-vesk-live-app'

const OPEN_XML = 'application/vnd.openxmlformats-officedocument'

const PREVIEW_MIME_KINDS = new Map<string, PreviewKind>([
  [LIVE_APP_MIME, 'app'],
  ['application/pdf', 'pdf'],
  [`${OPEN_XML}.wordprocessingml.document`, 'docx'],
  [`${OPEN_XML}.presentationml.presentation`, 'pptx'],
  [`${OPEN_XML}.spreadsheetml.sheet`, 'sheet'],
  ['application/vnd.ms-excel.sheet.macroEnabled.12', 'sheet'],
  ['application/vnd.ms-excel', 'sheet'],
  ['application/vnd.oasis.opendocument.spreadsheet', 'sheet'],
])

const PREVIEW_EXTENSION_KINDS = new Map<string, PreviewKind>([
  ['pdf', 'pdf'], ['docx', 'docx'], ['pptx', 'pptx'], ['xlsx', 'sheet'], ['xlsm', 'sheet'], ['xls', 'sheet'], ['ods', 'sheet'],
])

/** By extension: those with a view of their own, then those that only show their source. */
export const TEXT_FORMATS = new Map<string, TextFormat>([
  ['md', { language: 'markdown', render: 'markdown' }],
  ['markdown', { language: 'markdown', render: 'markdown' }],
  ['html', { language: 'markup', render: 'html' }],
  ['htm', { language: 'markup', render: 'html' }],
  ['svg', { language: 'markup', render: 'svg' }],
  ['csv', { language: null, render: 'csv' }],
  ['tsv', { language: null, render: 'tsv' }],
  ...sources({
    '': 'txt log', 'markup': 'xml vue svelte', 'css': 'css', 'javascript': 'js mjs cjs', 'typescript': 'ts', 'json': 'json ipynb jsonl',
    'python': 'py', 'yaml': 'yaml yml', 'sql': 'sql', 'bash': 'sh bash zsh', 'diff': 'diff patch', 'ini': 'ini cfg conf', 'toml': 'toml',
    'rest': 'rst', 'latex': 'tex', 'graphql': 'graphql', 'protobuf': 'proto', 'scss': 'scss', 'sass': 'sass', 'less': 'less', 'jsx': 'jsx',
    'tsx': 'tsx', 'ruby': 'rb', 'php': 'php', 'go': 'go', 'rust': 'rs', 'java': 'java', 'kotlin': 'kt kts', 'scala': 'scala',
    'groovy': 'groovy gradle', 'swift': 'swift', 'c': 'c h', 'cpp': 'cpp cc cxx hpp', 'csharp': 'cs', 'objectivec': 'm', 'dart': 'dart',
    'lua': 'lua', 'perl': 'pl pm', 'r': 'r', 'julia': 'jl', 'haskell': 'hs', 'elixir': 'ex exs', 'erlang': 'erl', 'clojure': 'clj',
    'solidity': 'sol', 'zig': 'zig', 'powershell': 'ps1', 'batch': 'bat cmd', 'hcl': 'tf hcl', 'docker': 'dockerfile', 'makefile': 'mk',
  }),
])

/** The extension that a MIME type stands for. */
export const TEXT_MIME_FORMATS = new Map(Object.entries({
  'text/markdown': 'md', 'text/x-markdown': 'md', 'text/html': 'html', 'text/css': 'css', 'text/csv': 'csv', 'text/tab-separated-values': 'tsv',
  'text/xml': 'xml', 'application/xml': 'xml', 'text/javascript': 'js', 'application/javascript': 'js', 'application/x-javascript': 'js',
  'text/x-python': 'py', 'text/x-sql': 'sql', 'application/sql': 'sql', 'text/yaml': 'yaml', 'application/x-yaml': 'yaml', 'application/yaml': 'yaml',
  'application/json': 'json', 'application/x-sh': 'sh', 'application/x-ipynb+json': 'ipynb', 'image/svg+xml': 'svg',
}))

export function detectPreviewKind({ mime_type: mime = '', name }: FileLike): PreviewKind | null {
  const extension = extensionOf(name)
  const kind = PREVIEW_MIME_KINDS.get(mime) ?? PREVIEW_EXTENSION_KINDS.get(extension)
  if (kind) return kind
  return mime.startsWith('text/') || TEXT_MIME_FORMATS.has(mime) || TEXT_FORMATS.has(extension) ? 'text' : null
}

export function detectTextFormat({ mime_type: mime = '', name }: FileLike): TextFormat {
  return TEXT_FORMATS.get(extensionOf(name)) ?? TEXT_FORMATS.get(TEXT_MIME_FORMATS.get(mime) ?? '') ?? { language: null, render: null }
}

/** Nothing for a file that has no preview. */
export function toPreviewDocument(file: FileLike): PreviewDocument | null {
  return detectPreviewKind(file) ? toDocumentRef(file) : null
}

/** Any file that can be fetched. */
export function toDocumentRef({ id, url, name = '', mime_type = '', size, artifact }: FileLike): PreviewDocument | null {
  if (!url) return null
  return { ...(id && { id: String(id) }), url, name, mime_type, ...(size !== undefined && { size }), ...(artifact && { artifact }) }
}

export function liveAppDocument(url: string, port?: number): PreviewDocument {
  return { url, name: port ? `Приложение · порт ${port}` : 'Приложение', mime_type: LIVE_APP_MIME, ...(port && { port }) }
}

const LIVE_APP_HOST = /^[0-9a-f]{32}\.(?:preview|pre)\./

export function isLiveAppUrl(url: string | null | undefined): boolean {
  const parsed = url ? URL.parse(url) : null
  return parsed?.protocol === 'https:' && LIVE_APP_HOST.test(parsed.hostname)
}

/** The first address of a running app in a tool's output. */
export function findLiveAppUrl(text: string | null | undefined): string | null {
  const url = /https:\/\/[0-9a-f]{32}\.(?:preview|pre)\.[a-z0-9.-]+[^\s\])]*/i.exec(text ?? '')?.[0]
  return url && isLiveAppUrl(url) ? url : null
}

function sources(extensions: Record<string, string>): [string, TextFormat][] {
  return Object.entries(extensions).flatMap(([language, list]) => list.split(' ').map((extension): [string, TextFormat] => [extension, { language: language || null, render: null }]))
}
