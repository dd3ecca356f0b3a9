import type { FeedSource } from '~/utils/feed/records'

const EXTRACTED = 8
const TRAILING_MARKS = /[.,;:!?»"')\]]+$/

/** The links of a tool's output: first those with a title, then bare addresses. */
export function extractLinks(text: string): FeedSource[] {
  const sources = new Map<string, FeedSource>()
  for (const pattern of [/\[([^\][]{0,300})\]\((https?:\/\/[^\s()<>"'`]+)/g, /()(https?:\/\/[^\s<>"'`]+)/g]) {
    for (const [, title, address] of text.matchAll(pattern)) {
      const url = address!.replace(TRAILING_MARKS, '')
      if (!sources.has(url)) sources.set(url, sourceOf(url, title))
      if (sources.size === EXTRACTED) return [...sources.values()]
    }
  }
  return [...sources.values()]
}

export function sourceOf(url: string, title = ''): FeedSource {
  const host = hostOf(url)
  return { url, host, title: title.trim() || host }
}

/** Without a leading `www.`; what is no address stays as it is. */
export function hostOf(url: string): string {
  return URL.parse(url)?.host.replace(/^www\./, '') || url
}

// All of these take linear time, so that a long answer costs no more than its length.
const LINK = /\[((?:[^\][]|\[[^\][]*\]){0,300})\]\((https?:\/\/(?:[^\s()]|\([^\s()]*\))+)(?:\s+"[^"\n]*")?\)/.source
const LIST_OR_HEADING = /^[ \t>]*(?:[-*+]|\d+[.)]|#{1,6})/.source
/** With the space before it, unless that makes a list or heading of the line. */
const LINKS_IN_PARENTHESES = String.raw`(?:(?<=${LIST_OR_HEADING} +)|(?<! |${LIST_OR_HEADING}) *)\((?<links>\s*${LINK}(?:\s*[,;]\s*${LINK})*)\s*\)`
/** Up to its closing marks, or to the end of a text that is still being written. */
const FENCE = /^[ \t>]*(?:(?:[-*+]|\d+[.)])[ \t]+)*(?<fence>`{3,}|~{3,})[^`\n]*(?:\n[^]*?(?:^[ \t>]*\k<fence>[`~]*[ \t]*$|(?![^])))?/.source
const CODE_IN_TEXT = /(?<![\\`])(?<marks>`+)(?!`)(?:(?!\n[ \t]*\n)[^]){1,2000}?(?<!`)\k<marks>(?!`)/.source
const CODE_OR_LINKS = new RegExp([FENCE, CODE_IN_TEXT, LINKS_IN_PARENTHESES].join('|'), 'gm')

/** Puts markers such as `[1]` in the place of links in parentheses, and adds what they lead to. Code stays as it is. */
export function citeParenthesisedLinks(text: string, sources: FeedSource[]): string {
  if (!/\(\s*\[/.test(text)) return text
  return text.replace(CODE_OR_LINKS, (found, ...rest) => {
    const { links } = rest.at(-1) as { links?: string }
    return links === undefined ? found : [...links.matchAll(new RegExp(LINK, 'g'))].map(([, title, url]) => `[${numberOf(url!, title!, sources)}]`).join('')
  })
}

function numberOf(url: string, title: string, sources: FeedSource[]): number {
  const known = sources.findIndex((source) => source.url === url)
  return known < 0 ? sources.push(sourceOf(url, title)) : known + 1
}
