import { openExternal } from '~/composables/service/desktop'
import { fileNameOf, isOutsideAddress, isWebAddress } from '~/utils/kit/addresses'
import { downloadBlob } from '~/utils/files/download-blob'

/** In the app's window links that lead outside open in the system's programs, and download links are saved by the host. */
export function routeLinksThroughHost(): void {
  // Before the router and the page's own handlers see the click.
  document.addEventListener('click', (event) => {
    const link = clickedLink(event)
    if (!link || link.hasAttribute('download') || !isOutsideAddress(link.href, location.href)) return
    event.preventDefault()
    openOutside(link.href)
  }, { capture: true })

  document.addEventListener('click', (event) => {
    const link = clickedLink(event)
    if (!link?.hasAttribute('download') || !isWebAddress(link.href, location.href)) return
    event.preventDefault()
    void download(link.href, link.download || fileNameOf(link.href))
  })

  window.open = (address) => {
    if (address && isOutsideAddress(String(address), location.href)) openOutside(new URL(address, location.href).href)
    return null
  }
}

function clickedLink(event: MouseEvent): HTMLAnchorElement | undefined {
  if (event.defaultPrevented || event.button !== 0) return undefined
  return (event.target as Element | null)?.closest?.<HTMLAnchorElement>('a[href]') ?? undefined
}

async function download(url: string, name: string): Promise<void> {
  try {
    const response = await fetch(url)
    if (!response.ok) throw new Error(`status ${response.status}`)
    downloadBlob(await response.blob(), name)
  } catch {
    openOutside(url)
  }
}

function openOutside(url: string): void {
  // The host tells its refusals itself; a click has nobody to tell.
  openExternal(url).catch(() => {})
}
