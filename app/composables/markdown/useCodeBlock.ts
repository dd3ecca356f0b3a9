/*
 * Gathers the state and actions around one piece of code. The block is passed as a function, so
 * language, text and colours follow it while it grows, and the box keeps to its end through the
 * undedented code.
 */
import { useCopied } from '~/composables/markdown/useCopied'
import { useFollowedEnd } from '~/composables/markdown/useFollowedEnd'
import { useHighlightedCode } from '~/composables/markdown/useHighlightedCode'
import { codeFileName, dedent, grammarOf } from '~/utils/markdown/code'
import { downloadBlob } from '~/utils/files/download-blob'

/** What both designs need to show a piece of code. */
export function useCodeBlock(block: () => { lang?: string; code: string }) {
  const computedLang = computed(() => grammarOf(block().lang))
  const computedCode = computed(() => dedent(block().code))
  const { box: preRef, overflowing, onScroll } = useFollowedEnd(() => block().code)
  const { copied, copyText } = useCopied()

  return {
    preRef, overflowing, onScroll, copied, computedLang, computedCode,
    expanded: ref(false),
    highlighted: useHighlightedCode(() => computedCode.value, () => computedLang.value),
    // Copies the code as it was written; the download takes the dedented text.
    copy: () => copyText(block().code),
    download: () => downloadBlob(new Blob([computedCode.value], { type: 'text/plain' }), codeFileName(block().lang)),
  }
}
