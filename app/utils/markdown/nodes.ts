/** A text as a tree. Trees are shared between screens: never change one. */
export interface MarkdownRoot { type: 'root'; children: MarkdownNode[] }

export type MarkdownNode = Container | Leaf | Mark | Heading | List | TableCell | Link | Image | Code

export interface Container {
  type: 'paragraph' | 'strong' | 'emphasis' | 'blockquote' | 'listItem' | 'table' | 'tableRow'
  children: MarkdownNode[]
}
/** `html` is raw markup that shows as it was typed; `math` stands on a line of its own, `inlineMath` in the text. */
export interface Leaf { type: 'text' | 'html' | 'inlineCode' | 'inlineMath' | 'math'; value: string }
export interface Mark { type: 'thematicBreak' | 'break' }
export interface Heading { type: 'heading'; depth: number; children: MarkdownNode[] }
export interface List { type: 'list'; ordered: boolean; start?: number; children: MarkdownNode[] }
export interface TableCell { type: 'tableCell'; align?: 'left' | 'center' | 'right'; children: MarkdownNode[] }
export interface Link { type: 'link'; url: string; children: MarkdownNode[] }
export interface Image { type: 'image'; url: string; alt: string }
export interface Code { type: 'code'; lang?: string; value: string }

/** The words of a node without their dress, formulas as their source between dollars. */
export function plainText(node: MarkdownNode): string {
  if ('children' in node) return node.children.map(plainText).join('')
  if (node.type === 'inlineMath' || node.type === 'math') return `$${node.value}$`
  if ('value' in node) return node.value
  if (node.type === 'image') return node.alt
  return node.type === 'break' ? '\n' : ''
}

/** Blocks are drawn in groups, so that a long page that grows compares a few groups in place of all its blocks. */
export const GROUP_SIZE = 50

export function inGroups(blocks: MarkdownNode[]): MarkdownNode[][] {
  return Array.from({ length: Math.ceil(blocks.length / GROUP_SIZE) }, (_, index) => blocks.slice(index * GROUP_SIZE, (index + 1) * GROUP_SIZE))
}
