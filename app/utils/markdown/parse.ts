/*
 * Turns markdown into a tree of nodes. The parser gives a flat list of tokens, where an opening
 * and a closing token stand around their content; `readNode` goes through them recursively, `wrap`
 * builds the nodes with children and `readLeaf` the rest. Both return lists, because a token may
 * leave nothing, one node or only its children. Trees of finished texts are kept in a cache for
 * the whole module and handed out as the same object each time.
 */
import type { Token } from 'markdown-it'
import { isSafeLink } from './links.ts'
import type { MarkdownNode, MarkdownRoot } from './nodes.ts'
import { markdownSyntax } from './syntax.ts'

const CACHED_TEXTS = 500
const cache = new Map<string, MarkdownRoot>()

/** For texts that change all the time; finished ones go through `cachedMarkdownAst`. */
export function parseMarkdown(text: string): MarkdownRoot {
  return { type: 'root', children: parseBlocks(text).map(({ node }) => node) }
}

/**
 * A hit is stored again as well, which marks it as just used.
 */
export function cachedMarkdownAst(text: string): MarkdownRoot {
  const tree = cache.get(text) ?? parseMarkdown(text)
  rememberMarkdownAst(text, tree)
  return tree
}

/** Keeps a tree that is already there, as the most recently used one. */
export function rememberMarkdownAst(text: string, tree: MarkdownRoot) {
  // A `Map` keeps the order of insertion, and setting a known key leaves it in its old place.
  // Deleting first moves it to the end, so the first key is the one unused for the longest time.
  cache.delete(text)
  cache.set(text, tree)
  // A call adds at most one text, so dropping one is enough to stay at the limit.
  if (cache.size > CACHED_TEXTS) cache.delete(cache.keys().next().value!)
}

/** A block of the text with its lines: the first one, and the one after its last. `kind` is the parser's own name. */
export interface Block { node: MarkdownNode; kind: string; from: number; to: number }

/**
 * Walks the top level only. If a token gives several nodes, they all carry its kind and its range
 * of lines.
 */
export function parseBlocks(text: string): Block[] {
  const blocks: Block[] = []
  const tokens = markdownSyntax.parse(text, {})
  for (let at = 0; at < tokens.length;) {
    const { type: kind, map } = tokens[at]!
    const [from, to] = map ?? [0, 0]
    const { nodes, next } = readNode(tokens, at)
    for (const node of nodes) blocks.push({ node, kind, from, to })
    at = next
  }
  return blocks
}

interface Reading { nodes: MarkdownNode[]; next: number }

/**
 * Reads what starts at `at` and tells where to go on. For `paragraph_open`, `inline`,
 * `paragraph_close` at 0 to 2, the loop reads 1, stops at 2 and returns 3 as `next`.
 */
function readNode(tokens: Token[], at: number): Reading {
  const token = tokens[at]!
  // `nesting` is 1 for an opening token, -1 for a closing one and 0 for one that stands alone.
  if (token.nesting !== 1) return { nodes: readLeaf(token), next: at + 1 }

  const children: MarkdownNode[] = []
  let next = at + 1
  // Inner closing tokens are consumed by the recursive calls, so the one met here belongs to
  // `token`. The loop relies on the parser's tokens being balanced.
  while (tokens[next]!.nesting !== -1) {
    const reading = readNode(tokens, next)
    for (const child of reading.nodes) append(children, child)
    next = reading.next
  }
  return { nodes: wrap(token, children), next: next + 1 }
}

function wrap(token: Token, children: MarkdownNode[]): MarkdownNode[] {
  switch (token.type) {
    // A display formula alone in its paragraph becomes a block itself; in `Before $$a$$ after` it
    // stays inside the paragraph.
    case 'paragraph_open': return isLoneFormula(children) ? children : [{ type: 'paragraph', children }]
    case 'heading_open': return [{ type: 'heading', depth: Number(token.tag.slice(1)), children }]
    case 'strong_open': return [{ type: 'strong', children }]
    case 'em_open': return [{ type: 'emphasis', children }]
    case 'blockquote_open': return [{ type: 'blockquote', children }]
    case 'bullet_list_open': return [{ type: 'list', ordered: false, children }]
    case 'ordered_list_open': return [{ type: 'list', ordered: true, start: Number(token.attrGet('start') ?? 1), children }]
    case 'list_item_open': return [{ type: 'listItem', children }]
    case 'table_open': return [{ type: 'table', children }]
    case 'tr_open': return [{ type: 'tableRow', children }]
    case 'th_open':
    case 'td_open': return [{ type: 'tableCell', align: alignment(token), children }]
    case 'link_open': {
      const url = String(token.attrGet('href'))
      // The syntax accepts every address, so the choice falls here: a refused link leaves its
      // words, as `[x](javascript:alert(1))` leaves `x`.
      return isSafeLink(url) ? [{ type: 'link', url, children }] : children
    }
    // The head and body of a table: its rows stand in the table itself.
    default: return children
  }
}

function readLeaf(token: Token): MarkdownNode[] {
  switch (token.type) {
    case 'inline': return readAll(token.children ?? [])
    case 'text':
    case 'text_special': return token.content ? [{ type: 'text', value: token.content }] : []
    // As text, the break merges with the words around it in `append`: `a\nb` ends up as one node.
    case 'softbreak': return [{ type: 'text', value: '\n' }]
    case 'hardbreak': return [{ type: 'break' }]
    case 'hr': return [{ type: 'thematicBreak' }]
    case 'code_inline': return [{ type: 'inlineCode', value: token.content }]
    case 'code_block': return [{ type: 'code', value: withoutLastBreak(token.content) }]
    // Only the first word names the language: `ts title` gives `ts`, and an empty info string
    // gives `undefined`.
    case 'fence': return [{ type: 'code', lang: token.info.trim().split(/\s/)[0] || undefined, value: withoutLastBreak(token.content) }]
    case 'html_inline': return [{ type: 'html', value: token.content }]
    case 'html_block': return [{ type: 'paragraph', children: [{ type: 'html', value: withoutLastBreak(token.content) }] }]
    case 'math':
    case 'inlineMath': return [{ type: token.type, value: token.content }]
    case 'image': return [{ type: 'image', url: String(token.attrGet('src')), alt: token.content }]
    default: return []
  }
}

/**
 * The same walk as in `readNode`, but up to the end of the list, since the children of an inline
 * token have no closing token around them.
 */
function readAll(tokens: Token[]): MarkdownNode[] {
  const nodes: MarkdownNode[] = []
  for (let at = 0; at < tokens.length;) {
    const reading = readNode(tokens, at)
    for (const node of reading.nodes) append(nodes, node)
    at = reading.next
  }
  return nodes
}

/** The parser cuts text wherever something might have begun. */
function append(nodes: MarkdownNode[], node: MarkdownNode) {
  // Neighbouring texts are joined into a new node that replaces the last one; the old node itself
  // isn't changed.
  const last = nodes.at(-1)
  if (node.type === 'text' && last?.type === 'text') nodes[nodes.length - 1] = { type: 'text', value: last.value + node.value }
  else nodes.push(node)
}

function alignment(token: Token) {
  // The parser writes the alignment of a column as a style, such as `text-align:right`; a column
  // without one gives `undefined`.
  const align = String(token.attrGet('style') ?? '').replace('text-align:', '')
  return align === 'left' || align === 'center' || align === 'right' ? align : undefined
}

function isLoneFormula(children: MarkdownNode[]): boolean {
  return children.length === 1 && children[0]!.type === 'math'
}

/**
 * Takes off one break at most, so a blank line at the end of the code stays: `a\n\n` gives `a\n`.
 */
function withoutLastBreak(text: string): string {
  return text.endsWith('\n') ? text.slice(0, -1) : text
}
