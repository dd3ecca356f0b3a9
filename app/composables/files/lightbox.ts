export interface LightboxItem {
  /** Shown first. The picture on the page that carries it in `data-lightbox` is where the viewer grows from. */
  url: string
  /** In pixels; 1 by 1 while unknown. */
  width: number
  height: number
  /** The full picture, for the viewer and for saving. */
  download?: string
  caption?: string
  name?: string
  /** The service's file id: a second way to the bytes. */
  id?: string | number
  /** Served by the chat service, to the signed-in user only. */
  auth?: 'chat'
}

/** The one picture viewer of the next design. */
export const lightboxState = shallowReactive({ items: [] as LightboxItem[], index: 0, open: false })

export function openLightbox(items: LightboxItem[], index = 0): void {
  Object.assign(lightboxState, { items, index, open: true })
}

/** The picture stays known: it shrinks back to where it came from. */
export function closeLightbox(): void {
  lightboxState.open = false
}

export function findLightboxElement(url: string): Element | null {
  return document.querySelector(`[data-lightbox="${CSS.escape(url)}"]`)
}
