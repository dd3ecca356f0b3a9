import { extensionOf } from '~/utils/files/file-name'
import type { Translate } from '~/utils/kit/translate'

/** What may be attached: MIME type → the badge of such files. Its order is that of file choosers and of descriptions. */
export type AcceptedTypes = Map<string, string>

export type UploadKind = 'any' | 'image' | 'document'

const ANY = '*/*'
const IMAGES = { 'image/png': 'PNG', 'image/jpeg': 'JPG', 'image/webp': 'WEBP', 'image/gif': 'GIF' }

/** Texts and source code: MIME type → its extensions. Where the badge isn't the extension it follows after a colon. */
const TEXTS: Record<string, string> = {
  'text/plain': 'txt log', 'text/markdown': 'md markdown:MD', 'text/x-rst': 'rst', 'text/x-tex': 'tex', 'text/csv': 'csv',
  'text/tab-separated-values': 'tsv', 'application/json': 'json', 'application/x-ndjson': 'jsonl', 'application/x-ipynb+json': 'ipynb',
  'text/xml': 'xml', 'text/yaml': 'yaml yml:YAML', 'text/x-toml': 'toml', 'text/x-ini': 'ini cfg conf', 'text/x-sql': 'sql',
  'text/x-graphql': 'graphql:GQL', 'text/x-protobuf': 'proto', 'text/x-diff': 'diff patch', 'text/html': 'html htm:HTML', 'text/css': 'css',
  'text/x-scss': 'scss', 'text/x-sass': 'sass', 'text/x-less': 'less', 'application/javascript': 'js mjs:JS cjs:JS', 'text/x-jsx': 'jsx',
  'text/x-typescript': 'ts', 'text/x-tsx': 'tsx', 'text/x-vue': 'vue', 'text/x-svelte': 'svelte', 'text/x-python': 'py', 'text/x-ruby': 'rb',
  'text/x-php': 'php', 'text/x-go': 'go', 'text/x-rust': 'rs', 'text/x-java': 'java', 'text/x-kotlin': 'kt kts', 'text/x-scala': 'scala',
  'text/x-groovy': 'groovy gradle', 'text/x-swift': 'swift', 'text/x-c': 'c h', 'text/x-c++': 'cpp cc cxx hpp', 'text/x-csharp': 'cs',
  'text/x-objectivec': 'm', 'text/x-dart': 'dart', 'text/x-lua': 'lua', 'text/x-perl': 'pl pm', 'text/x-r': 'r', 'text/x-julia': 'jl',
  'text/x-haskell': 'hs', 'text/x-elixir': 'ex exs', 'text/x-erlang': 'erl', 'text/x-clojure': 'clj', 'text/x-solidity': 'sol',
  'text/x-zig': 'zig', 'text/x-shellscript': 'sh bash zsh', 'text/x-powershell': 'ps1', 'text/x-bat': 'bat cmd', 'text/x-hcl': 'tf hcl',
  'text/x-dockerfile': 'dockerfile:DOCKER', 'text/x-makefile': 'mk',
}

/** Browsers don't know the types of most texts, so that these are told by their extension. */
export const UPLOAD_EXTENSION_TYPES = new Map(Object.entries(TEXTS).flatMap(([mime, extensions]) => extensions.split(' ').map((entry) => {
  const [extension = '', badge = extension.toUpperCase()] = entry.split(':')
  return [extension, { mime, badge }] as const
})))

const OPEN_XML = 'application/vnd.openxmlformats-officedocument'
const DOCX = `${OPEN_XML}.wordprocessingml.document`
const XLSX = `${OPEN_XML}.spreadsheetml.sheet`

const DOCUMENTS = {
  'text/javascript': 'JS', 'application/xml': 'XML', 'application/x-yaml': 'YAML', 'image/svg+xml': 'SVG', 'application/vnd.ms-excel': 'XLS',
  'application/pdf': 'PDF', 'application/msword': 'DOC', 'application/vnd.ms-powerpoint': 'PPT', [DOCX]: 'DOCX', [XLSX]: 'XLSX',
  [`${OPEN_XML}.presentationml.presentation`]: 'PPTX', 'audio/mpeg': 'MP3', 'audio/wav': 'WAV', 'audio/ogg': 'OGG', 'audio/mp4': 'M4A',
  'audio/x-m4a': 'M4A', 'video/mp4': 'MP4', 'video/x-matroska': 'MKV', 'audio/x-matroska': 'MKV', 'video/webm': 'WEBM', 'audio/webm': 'WEBM',
}

export function acceptedTypes(kind: UploadKind = 'any'): AcceptedTypes {
  const images = Object.entries(IMAGES)
  if (kind === 'image') return new Map(images)
  const documents = [...textBadges(), ...Object.entries(DOCUMENTS)]
  return new Map(kind === 'document' ? documents : [[ANY, 'любые'], ...images, ...documents])
}

export function isAcceptedFile({ type, name }: Pick<File, 'type' | 'name'>, accepted: AcceptedTypes): boolean {
  return accepted.has(ANY) || accepted.has(type) || (acceptsTexts(accepted) && UPLOAD_EXTENSION_TYPES.has(uploadExtension(name)))
}

/** The filter of a file chooser; an empty one lets everything through. */
export function fileAccept(accepted: AcceptedTypes): string {
  const extensions = acceptsTexts(accepted) ? [...UPLOAD_EXTENSION_TYPES.keys()].map((extension) => `.${extension}`) : []
  return accepted.has(ANY) ? '' : [...accepted.keys(), ...extensions].join()
}

/** The filter of the file library; an empty one lets everything through. */
export function acceptedMimeList(accepted: AcceptedTypes): string[] {
  return accepted.has(ANY) ? [] : [...accepted.keys()]
}

/** For refusals: "PNG, JPG, текст и исходный код". */
export function describeAcceptedTypes(accepted: AcceptedTypes, translate?: Translate): string {
  const labels = [...accepted].flatMap(([mime, label]) => {
    if (mime in TEXTS) return []
    return mime === ANY && translate ? translate('panel.upload.anyType') : label
  })
  if (acceptsTexts(accepted)) labels.push(translate?.('panel.upload.textAndCode') ?? 'текст и исходный код')
  return [...new Set(labels)].join(', ')
}

/** The badge of a file in the `classic` design and in libraries. */
export function fileTypeLabel({ mime_type: mime = '', name = '' }: { mime_type?: string; name?: string }, accepted: AcceptedTypes): string {
  const label = mime === ANY ? undefined : accepted.get(mime)
  const extension = uploadExtension(name)
  return label ?? (extension && extension.length <= 5 ? extension.toUpperCase() : 'FILE')
}

/** Bottom left and top right of the badge's gradient. */
export function fileTypeColor(mime: string): [dark: string, light: string] {
  if (mime === 'application/pdf') return ['#c32525', '#ff9393']
  if (mime === DOCX) return ['#3a76ca', '#a1ceff']
  return mime === XLSX ? ['#10811b', '#95fa8f'] : ['#aaaaaa', '#ffffff']
}

function acceptsTexts(accepted: AcceptedTypes): boolean {
  return accepted.has('text/plain')
}

/** Each type with the badge of its first extension. */
function textBadges(): AcceptedTypes {
  const badges: AcceptedTypes = new Map()
  for (const { mime, badge } of UPLOAD_EXTENSION_TYPES.values()) if (!badges.has(mime)) badges.set(mime, badge)
  return badges
}

/** A leading dot begins no extension: `.env` has none. */
function uploadExtension(name: string): string {
  return name.lastIndexOf('.') > 0 ? extensionOf(name) : ''
}
