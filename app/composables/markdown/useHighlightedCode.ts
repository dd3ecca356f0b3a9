import { highlight, loadHighlighter } from '~/utils/markdown/highlighter'
import { htmlEncode } from '~/utils/markdown/html-encode'

/** Colouring takes at most this share of the time while the code grows. */
const BUSY_SHARE = 0.1

interface Coloured { code: string; grammar: string; markup?: string }

/** Markup of the code; what was written since the last colouring follows plain. None where there are no colours. */
export function useHighlightedCode(code: () => string, grammar: () => string) {
  const coloured = shallowRef<Coloured>()
  let restsUntil = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  function colour() {
    timer = undefined
    const start = performance.now()
    coloured.value = { code: code(), grammar: grammar(), markup: highlight(code(), grammar()) }
    const end = performance.now()
    restsUntil = end + (end - start) / BUSY_SHARE
  }

  watch([code, grammar], () => {
    const rest = restsUntil - performance.now()
    if (rest <= 0) colour()
    else timer ??= setTimeout(colour, rest)
  }, { immediate: true })

  if (grammar()) void loadHighlighter().then(colour, () => {})

  return computed(() => {
    const last = coloured.value
    if (!last?.markup || last.grammar !== grammar() || !code().startsWith(last.code)) return undefined
    return last.markup + htmlEncode(code().slice(last.code.length))
  })
}
