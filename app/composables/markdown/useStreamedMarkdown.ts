import { GrowingMarkdown } from '~/utils/markdown/growing'
import { inGroups, type MarkdownNode } from '~/utils/markdown/nodes'
import { cachedMarkdownAst, rememberMarkdownAst } from '~/utils/markdown/parse'

const PARSE_INTERVAL = 100

/** The blocks of a text, in groups. While it streams it is read at most once per interval, and only where it grew. */
export function useStreamedMarkdown(source: () => string, streaming: () => boolean) {
  const groups = shallowRef<MarkdownNode[][]>([])
  let growing = new GrowingMarkdown()
  let taken = ''
  let lastParse = -Infinity
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  watch([source, streaming], () => {
    if (!streaming()) return showFinished()
    const rest = lastParse + PARSE_INTERVAL - performance.now()
    if (rest <= 0) showGrowing()
    else timer ??= setTimeout(showGrowing, rest)
  }, { immediate: true })

  function showGrowing() {
    stopWaiting()
    takeSource()
    groups.value = growing.read()
    lastParse = performance.now()
  }

  function showFinished() {
    stopWaiting()
    // The blocks that are on the page already go into the cache, so that none of them is drawn again.
    if (taken && source().startsWith(taken)) {
      takeSource()
      rememberMarkdownAst(source(), growing.finish())
    }
    taken = ''
    growing = new GrowingMarkdown()
    groups.value = inGroups(cachedMarkdownAst(source()).children)
  }

  function takeSource() {
    if (!source().startsWith(taken)) {
      taken = ''
      growing = new GrowingMarkdown()
    }
    growing.append(source().slice(taken.length))
    taken = source()
  }

  function stopWaiting() {
    clearTimeout(timer)
    timer = undefined
  }

  return groups
}
