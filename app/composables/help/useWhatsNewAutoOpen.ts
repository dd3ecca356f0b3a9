const VERSION = '2026.1117.0'

/** Raises the flag once for each release with news; who is here for the first time knows nothing older. */
export function useWhatsNewAutoOpen(shown: Ref<boolean>): void {
  const seen = useCookie<string | null>('whatsnew_seen_version', { default: () => null, maxAge: 365 * 24 * 60 * 60, sameSite: 'lax' })
  onMounted(() => {
    if (seen.value === VERSION) return
    if (seen.value) shown.value = true
    seen.value = VERSION
  })
}
