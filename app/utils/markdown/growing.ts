import { GROUP_SIZE, inGroups, type MarkdownNode, type MarkdownRoot } from './nodes.ts'
import { parseBlocks, type Block } from './parse.ts'
import { showableText } from './unfinished.ts'

const CONTINUES_AFTER_BLANK = new Set(['bullet_list_open', 'ordered_list_open', 'code_block'])

/**
 * A text that grows piece by piece. Blocks that no further text can change are kept, the same objects from then on;
 * only what follows them is parsed again. What a piece costs doesn't depend on how long the text already is.
 */
export class GrowingMarkdown {
  private fullGroups: MarkdownNode[][] = []
  private finished: MarkdownNode[] = []
  private rest = ''
  private endedWithReturn = false

  /** To the parser a carriage return ends a line as well, also alone: both have to count the same lines. */
  append(piece: string) {
    if (!piece) return
    const isSameEnd = this.endedWithReturn && piece.startsWith('\n')
    this.endedWithReturn = piece.endsWith('\r')
    this.rest += piece.slice(isSameEnd ? 1 : 0).replace(/\r\n?/g, '\n')
  }

  /** The page as it should look now, while more is to come. */
  read(): MarkdownNode[][] {
    const text = showableText(this.rest)
    const blocks = parseBlocks(text)
    const { count, length } = findFinished(text, blocks)
    const nodes = blocks.map(({ node }) => node)

    this.rest = this.rest.slice(length)
    this.finished.push(...nodes.slice(0, count))
    while (this.finished.length >= GROUP_SIZE) this.fullGroups.push(this.finished.splice(0, GROUP_SIZE))
    return this.fullGroups.concat(inGroups(this.finished.concat(nodes.slice(count))))
  }

  /** The page of the whole text, exactly as `parseMarkdown` gives it. */
  finish(): MarkdownRoot {
    const open = parseBlocks(this.rest).map(({ node }) => node)
    return { type: 'root', children: [...this.fullGroups.flat(), ...this.finished, ...open] }
  }
}

/** A block is finished once a blank line has ended it for good, or the next one has certainly begun. */
function findFinished(text: string, blocks: Block[]): { count: number; length: number } {
  const lines = lineStarts(text)
  const wholeLines = lines.length - 1
  const isEnded = ({ to, kind }: Block) => to < wholeLines && !CONTINUES_AFTER_BLANK.has(kind) && !text.slice(lines[to], lines[to + 1]).trim()

  const hasBegun = (block: Block | undefined) => block !== undefined && decidingLines(block) <= wholeLines

  const last = blocks.findLastIndex((block, index) => isEnded(block) || hasBegun(blocks[index + 1]))
  if (last < 0) return { count: 0, length: 0 }
  return { count: last + 1, length: lines[blocks[last + 1]?.from ?? blocks[last]!.to]! }
}

/** The lines that have to be whole before it is certain that the block doesn't belong to the paragraph above it. */
function decidingLines({ kind, from, to }: Block): number {
  if (kind === 'math') return to
  return kind === 'table_open' ? from + 2 : from + 1
}

function lineStarts(text: string): number[] {
  const starts = [0]
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) starts.push(at + 1)
  return starts
}
