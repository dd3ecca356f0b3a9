const MONTH = 31 * 24 * 60 * 60

/** Where the user came from: a code that links to the app may carry. */
export function useRefCode() {
  const cookie = useCookie<string | null>('ref', { default: () => null, maxAge: MONTH, decode: decodeURIComponent })
  const code = useState<string | null>('ref', () => cookie.value)
  return computed<string | null>({
    get: () => code.value,
    set: (next) => { code.value = cookie.value = next || null },
  })
}
