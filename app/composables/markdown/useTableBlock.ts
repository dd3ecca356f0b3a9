/*
 * Joins what a table on the page needs: following its end as rows arrive, copying and saving.
 * Copying offers two forms at once, markup made from the drawn table and tabbed text made from the
 * parsed rows. Saving reads the drawn table alone, so none of these actions does anything before
 * it is mounted.
 */
import { withFormulaSources } from '~/composables/markdown/formulaSources'
import { useCopied } from '~/composables/markdown/useCopied'
import { useFollowedEnd } from '~/composables/markdown/useFollowedEnd'
import { useTableExport } from '~/composables/markdown/useTableExport'
import type { MarkdownNode } from '~/utils/markdown/nodes'
import { toTabbedText } from '~/utils/markdown/table'

/** What both designs need to show a table. */
export function useTableBlock(rows: () => MarkdownNode[]) {
  const table = ref<HTMLTableElement>()
  const { box: scroller, overflowing, onScroll } = useFollowedEnd(() => rows().length)
  const { exporting, exportToCSV, exportToXLSX } = useTableExport()
  const { copied, copyBy } = useCopied(2000)

  async function copyTable() {
    const drawn = table.value
    if (!drawn) return
    // The item is built inside the callback, so that a failure there also ends in copyBy and shows
    // nothing as copied.
    await copyBy(() => navigator.clipboard.write([new ClipboardItem({
      'text/html': new Blob([styledMarkup(drawn)], { type: 'text/html' }),
      'text/plain': new Blob([toTabbedText(rows())], { type: 'text/plain' }),
    })]))
  }

  return {
    table, scroller, overflowing, onScroll, exporting, copied, copyTable,
    expanded: ref(false),
    exportCSV: () => { if (table.value) exportToCSV(table.value) },
    exportXLSX: () => { if (table.value) exportToXLSX(table.value) },
  }
}

/** Letters and documents know nothing of our styles. */
function styledMarkup(drawn: HTMLTableElement): string {
  // Formulas are replaced in place, so this works on a clone and the table on the page keeps its
  // own.
  const copy = withFormulaSources(drawn.cloneNode(true) as HTMLTableElement)
  Object.assign(copy.style, { borderCollapse: 'collapse', width: '100%', backgroundColor: '#f9f9f9' })
  for (const cell of copy.querySelectorAll<HTMLElement>('th, td')) Object.assign(cell.style, { border: '1px solid #333', padding: '10px 10px' })
  return copy.outerHTML
}
