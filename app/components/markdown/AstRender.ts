/*
 * Turns a parsed Markdown tree into Vue nodes by recursion: `draw` picks the element for a node
 * and `drawAll` takes its children through `draw` again. Text ends in `drawText`, which sets
 * citation markers apart, and then in the helpers that add line breaks and unbroken numbers. Code,
 * tables, citations and followed links can be taken over by an enclosing view through injected
 * keys; without one the defaults here apply. Table cells come back through a slot, so the table
 * component decides on the layout while their content is drawn here.
 */
import type { PropType, VNodeChild } from 'vue'
import '~/components/markdown/markdown.css'
import FormulaText from '~/components/markdown/FormulaText'
import HighlightCode from '~/components/markdown/HighlightCode.vue'
import MarkdownTable from '~/components/markdown/MarkdownTable.vue'
import QuoteFrame from '~/components/markdown/QuoteFrame.vue'
import { AST_BLOCKS_KEY, CITE_RENDER_KEY, LINK_HANDLER_KEY } from '~/components/markdown/keys'
import { splitCitations } from '~/utils/markdown/citations'
import { chatPathOf, isSafeImage, isSafeLink } from '~/utils/markdown/links'
import type { Link, List, MarkdownNode } from '~/utils/markdown/nodes'

/**
 * What a parent passes to its children. Headings and link texts are drawn without `citations`, so
 * markers in them stay as written.
 */
interface Drawing { citations?: string[]; disableMath?: boolean }

/**
 * Draws one node of a text with all that it holds. A whole text is drawn block by block, each by its own AstRender:
 * a block whose tree stays the same object is not drawn again.
 */
export default defineComponent({
  name: 'AstRender',
  props: {
    tree: { type: Object as PropType<MarkdownNode>, required: true },
    disableMath: Boolean,
    citations: { type: Array as PropType<string[]>, default: undefined },
  },
  setup(props) {
    const blocks = inject(AST_BLOCKS_KEY, {})
    const drawCitation = inject(CITE_RENDER_KEY, undefined)
    // `inject` takes a function given as default for the value itself, not for a factory, so
    // without a provider no link is taken.
    const takesLink = inject(LINK_HANDLER_KEY, () => false)
    // Cells are drawn by the table that is given this; the mark spares the table every update of ours.
    const cells = { cell: ({ nodes }: { nodes: MarkdownNode[] }) => drawAll(nodes, { disableMath: true }), $stable: true }

    return () => draw(props.tree, { citations: props.citations, disableMath: props.disableMath })

    function draw(node: MarkdownNode, { citations, disableMath }: Drawing): VNodeChild {
      switch (node.type) {
        case 'text': return drawText(node.value, citations)
        case 'paragraph': return h('p', drawAll(node.children, { citations }))
        case 'strong': return h('strong', drawAll(node.children, { citations }))
        case 'emphasis': return h('em', drawAll(node.children, { citations }))
        // Depths 5 and 6 are drawn as `h4` too.
        case 'heading': return h(`h${Math.min(node.depth, 4)}`, drawAll(node.children))
        case 'list': return drawList(node, citations)
        case 'listItem': return h('li', drawAll(node.children, { citations }))
        case 'blockquote': return h(QuoteFrame, () => drawAll(node.children, { citations }))
        case 'link': return drawLink(node)
        // An image whose address is refused leaves its alternative text. The host of a shown one
        // isn't told which page asked for it.
        case 'image': return isSafeImage(node.url) ? h('img', { src: node.url, alt: node.alt, loading: 'lazy', referrerpolicy: 'no-referrer' }) : node.alt
        case 'inlineCode': return h('code', node.value)
        case 'inlineMath': return disableMath ? `$${node.value}$` : h(FormulaText, { value: node.value })
        case 'math': return h(FormulaText, { value: node.value, display: true })
        case 'code': return h(blocks.code ?? HighlightCode, { lang: node.lang, code: node.value })
        case 'table': return h(blocks.table ?? MarkdownTable, { tree: node.children }, cells)
        // HTML in the source is shown as text, tags included; it never becomes markup.
        case 'html': return withLineBreaks(node.value)
        case 'break': return h('br')
        case 'thematicBreak': return h('hr')
        case 'tableRow':
        case 'tableCell': return drawAll(node.children, { disableMath })
      }
    }

    function drawAll(nodes: MarkdownNode[], drawing: Drawing = {}): VNodeChild[] {
      return nodes.map((node) => draw(node, drawing))
    }

    // An empty list of citations counts as none: the text then keeps its markers as they are.
    function drawText(text: string, citations: string[] = []): VNodeChild {
      if (!citations.length) return withLineBreaks(text)
      const pieces = splitCitations(text, citations.length)
      // Markers count from 1, the array from 0. The `!` relies on `splitCitations` giving no
      // number above the length it was passed.
      if (drawCitation) return pieces.map((piece) => typeof piece === 'number' ? drawCitation(piece, citations[piece - 1]!) : withLineBreaks(piece))

      // Without a renderer the markers leave the text and follow it as buttons, each number once
      // and in ascending order: the pieces "one", 2, " two", 1, 2 become "one two" and the buttons
      // 1 and 2.
      const numbers = [...new Set(pieces.filter((piece) => typeof piece === 'number'))].sort((one, other) => one - other)
      const words = pieces.filter((piece) => typeof piece === 'string').join('')
      return [withLineBreaks(words), numbers.map((number) => drawSourceButton(number, citations[number - 1]!))]
    }

    function drawSourceButton(number: number, url: string): VNodeChild {
      // With `undefined` Vue leaves the attribute out, so a refused address still shows its number
      // but leads nowhere.
      return h('a', { class: 'md-source', href: isSafeLink(url) ? url : undefined, target: '_blank', rel: 'noopener noreferrer' }, number)
    }

    function drawList(list: List, citations?: string[]): VNodeChild {
      const items = drawAll(list.children, { citations })
      if (!list.ordered) return h('ul', items)
      const start = list.start ?? 1
      // The width of the longest number, for the stylesheet: a list of 5 items that starts at 98
      // ends at 102, which makes 3 digits.
      const digits = String(start + items.length - 1).length
      return h('ol', { start, style: { '--md-digits': digits } }, items)
    }

    function drawLink({ url, children }: Link): VNodeChild {
      return h('a', { href: url, target: '_blank', rel: 'noopener noreferrer', onClick: (event: MouseEvent) => followLink(event, url) }, drawAll(children))
    }

    function followLink(event: MouseEvent, url: string) {
      // Clicks with another button or a modifier key keep their usual meaning in the browser, such
      // as a new tab.
      if (event.button !== 0 || event.ctrlKey || event.metaKey || event.shiftKey || event.altKey) return
      const chatPath = chatPathOf(url, location.href)
      // A link to a chat goes first, and the handler isn't even asked about it. When neither wants
      // the link, the browser opens it in a new tab.
      if (!chatPath && !takesLink(url)) return
      event.preventDefault()
      if (chatPath) void navigateTo(chatPath)
    }
  },
})

function withLineBreaks(text: string): VNodeChild {
  const lines = text.split('\n').map(withWholeNumbers)
  // A break goes before each line but the first: "a\nb" gives "a", `br`, "b". A single line comes
  // back without an array around it.
  return lines.length === 1 ? lines[0] : lines.flatMap((line, index) => index ? [h('br'), line] : [line])
}

/** Keeps "1 404 928 ₽" on one line. Not by other spaces: a search for the text has to find it. */
function withWholeNumbers(text: string): VNodeChild {
  // Splitting by a pattern with one group keeps the matches, at the odd places: "за 5 ₽ в день"
  // gives "за ", "5 ₽", " в день". Those places get the span.
  const pieces = text.split(/(\d{1,3}(?: \d{3})+(?: [₽$€%])?|\d+ [₽$€%])/)
  return pieces.length === 1 ? text : pieces.map((piece, index) => index % 2 ? h('span', { class: 'md-number' }, piece) : piece)
}
