const INLINE_IMAGES = new Set(['image/png', 'image/jpeg', 'image/webp', 'image/gif'])
const SHOWN_BY_WEB_VIEW = new Set(['png', 'jpeg', 'jpg', 'webp', 'gif', 'avif', 'bmp', 'x-icon', 'vnd.microsoft.icon'])

/** Whether a file shows as a picture: a common image type, or anything that has a preview. */
export function isInlineImageMime(mime: string, preview?: { url?: string } | null): boolean {
  return Boolean(preview?.url) || INLINE_IMAGES.has(mime)
}

/** A gif plays from its own file; other pictures show their smaller preview. */
export function feedImageSrc(image: { type?: string; url?: string; preview_url?: string }): string {
  if (image.type === 'gif' && image.url) return image.url
  return image.preview_url || image.url || ''
}

/** The full picture where the web view can show its type, else its preview. */
export function galleryImageSrc(image: { type?: string; url: string; preview?: string }): string {
  return !image.preview || SHOWN_BY_WEB_VIEW.has(image.type ?? '') ? image.url : image.preview
}
