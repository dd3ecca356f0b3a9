type DownloadHandler = (blob: Blob, name: string) => void

let handler: DownloadHandler | undefined

/** Where the host saves files, it takes every download of the page from here on. */
export function setDownloadHandler(next: DownloadHandler): void {
  handler = next
}

export function downloadBlob(blob: Blob, name: string): void {
  if (handler) return handler(blob, name)
  const url = URL.createObjectURL(blob)
  const link = Object.assign(document.createElement('a'), { href: url, download: name, hidden: true })
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(url), 1000)
}
