/** The address of a stored file. */
export function storageUrl(path: string): string {
  return `${useRuntimeConfig().public.storageUrl}/${path}`
}

/** Found pictures come through the service, so that their sites never see the user. */
export function searchImageUrl(url: string): string {
  if (!/^https?:\/\//i.test(url)) return url
  return `${useRuntimeConfig().public.webUrl}/api/search-image?url=${encodeURIComponent(url)}`
}
