/** Tells for a while that something was copied; a clipboard that refuses shows nothing. */
export function useCopied(duration = 1600) {
  const copied = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  async function copyBy(write: () => Promise<void>) {
    clearTimeout(timer)
    copied.value = false
    try {
      await write()
    } catch {
      return
    }
    copied.value = true
    timer = setTimeout(() => { copied.value = false }, duration)
  }

  return { copied, copyBy, copyText: (text: string) => copyBy(() => navigator.clipboard.writeText(text)) }
}
