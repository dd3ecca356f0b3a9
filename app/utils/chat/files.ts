/*
 * Turns files and search results from the service into the message parts that a chat shows. Tool
 * output is walked item by item: files pass through partFromFile, which picks video, image or
 * document by MIME type, while search content becomes citations and image links. Attachments take
 * a path of their own, but share the builders for images and documents, so sizes, previews and
 * artifacts are handled alike.
 */
import { searchImageUrl, storageUrl } from '~/utils/chat/addresses'
import type { DocumentPart, ImagePart, MessagePart, SearchContent, SearchImage, ServerFile, TurnContentItem, VideoPart } from '~/utils/chat/records'
import { aspectFromSize, type MediaAspect } from '~/utils/files/aspect'
import { isInlineImageMime } from '~/utils/files/image-address'
import type { ArtifactRef } from '~/utils/files/preview-document'
import type { StoredFile } from '~/utils/files/remote-file'

/** How a stored file shows in a message; documents only where they are asked for. */
export function partFromFile(file: ServerFile, withDocuments: boolean): ImagePart | VideoPart | DocumentPart | undefined {
  const mime = file.mime_type
  if (!mime) return undefined
  const common = { id: numericId(file.id), name: file.name ?? '', url: fileUrl(file) }
  // A film stays a film, also when it comes with a preview picture.
  if (mime.startsWith('video/')) return { type: 'video', video: { ...common, mime_type: mime } }
  // The image type is the MIME type without its prefix: 'image/png' becomes 'png'.
  if (isInlineImageMime(mime, file.preview)) return imagePart(file, { ...common, type: mime.slice('image/'.length) })
  return withDocuments ? documentPart(file, { ...common, mime_type: mime }) : undefined
}

/** A file in the user's own message, where the service takes pictures and documents; a film is one of these. */
export function attachmentPart(file: StoredFile): ImagePart | DocumentPart {
  const { name, url, mime_type: mime } = file
  const common = { id: numericId(file.id), name, url }
  // There is no video case here, so a film falls through to the document part.
  const isPicture = mime.startsWith('image/') && isInlineImageMime(mime, file.preview)
  return isPicture ? imagePart(file, { ...common, type: mime.slice('image/'.length) }) : documentPart(file, { ...common, mime_type: mime })
}

/**
 * The aspect applies to images and videos, while prompt and saved mark images only. Files flagged
 * as viewed are left out unless keepViewed is set, and documents unless withDocuments is.
 */
export interface ToolFileOptions { aspect?: MediaAspect; prompt?: string; withDocuments?: boolean; keepViewed?: boolean; saved?: boolean }

/** The files and found pictures in a tool's output. */
export function filePartsFromToolOutput(items: TurnContentItem[] | null | undefined, options: ToolFileOptions = {}): MessagePart[] {
  const { aspect, prompt, withDocuments = false, keepViewed = false, saved = false } = options
  const parts: MessagePart[] = []
  for (const item of items ?? []) {
    if (item.type === 'search') appendSearchParts(parts, item.search)
    // Search items have been handled above and leave the loop here, as do files that were only
    // viewed.
    if (item.type !== 'file' || !item.file || (item.file.view && !keepViewed)) continue
    const part = partFromFile(item.file, withDocuments)
    if (part?.type === 'image') {
      if (saved) part.image_saved = true
      // Replaces the aspect that imagePart worked out from the file's size.
      if (aspect) part.image_aspect = aspect
      if (prompt) part.image_prompt = prompt
    }
    if (part?.type === 'video' && aspect) part.video_aspect = aspect
    if (part) parts.push(part)
  }
  return parts
}

/** The files that a viewing tool showed to the model. */
export function viewedFiles(items: TurnContentItem[] | null | undefined): { url: string; name: string }[] | undefined {
  // Takes just the files that filePartsFromToolOutput skips by default.
  const files = (items ?? []).flatMap(({ type, file }) => type === 'file' && file?.view ? [{ url: fileUrl(file), name: file.name ?? '' }] : [])
  const shown = files.filter(({ url }) => url)
  // Gives undefined rather than an empty list, also when none of the files has an address.
  return shown.length ? shown : undefined
}

/**
 * Adds to the given list in a fixed order: results, text citations, then one part per picture.
 * Empty result lists still add a part, as only their absence is checked.
 */
export function appendSearchParts(parts: MessagePart[], search: SearchContent | null | undefined): void {
  if (!search) return
  if (search.results) parts.push({ type: 'citations', citations: search.results })
  if (search.citations) parts.push({ type: 'text_citations', text_citations: search.citations })
  for (const image of search.images ?? []) parts.push(foundImage(image, search.display))
}

/** A file's own address, else the one of its place in the storage. */
export function fileUrl(file: ServerFile): string {
  if (file.url) return file.url
  return file.provider_data?.path ? storageUrl(file.provider_data.path) : ''
}

/**
 * Reads the leading whole number: '12' and '12abc' both give 12. Missing or non-numeric ids become
 * 0, so 0 can't tell one file from another.
 */
export function numericId(id: unknown): number {
  const number = Number.parseInt(String(id), 10)
  return Number.isFinite(number) ? number : 0
}

/**
 * Completes the image object it is given, so callers pass a fresh one. Width and height are set
 * together or not at all; a size of 0 counts as unknown.
 */
function imagePart(file: ServerFile, image: ImagePart['image']): ImagePart {
  if (file.preview?.url) image.preview_url = file.preview.url
  if (file.width && file.height) Object.assign(image, { width: file.width, height: file.height })
  const artifact = artifactOf(file)
  // Only path and version are copied here; documents also keep the app title.
  if (artifact) image.artifact = { path: artifact.path, version: artifact.version }
  const aspect = aspectFromSize(file.width, file.height)
  return { type: 'image', image, ...(aspect && { image_aspect: aspect }) }
}

function documentPart(file: ServerFile, document: Omit<DocumentPart['document'], 'size'>): DocumentPart {
  const artifact = artifactOf(file)
  // An unknown size becomes 0.
  return { type: 'document', document: { ...document, size: file.size ?? 0, ...(artifact && { artifact }) } }
}

function artifactOf({ artifact }: ServerFile): ArtifactRef | undefined {
  // Compares with null so that a version 0 is still accepted; an empty path isn't.
  if (!artifact?.path || artifact.version == null) return undefined
  return { path: artifact.path, version: artifact.version, ...(artifact.app_title && { app_title: artifact.app_title }) }
}

/**
 * Both picture addresses go through searchImageUrl, while the link to the page of origin stays as
 * it is. Optional fields are left out rather than set to undefined.
 */
function foundImage(image: SearchImage, display?: string): MessagePart {
  return {
    type: 'image_link',
    image_link: {
      image: searchImageUrl(image.image_url ?? ''),
      link: image.origin_url ?? '',
      ...(image.source_url && { full: searchImageUrl(image.source_url) }),
      ...(image.title && { title: image.title }),
      ...(image.width && image.height && { width: image.width, height: image.height }),
      ...(display && { display }),
    },
  }
}
