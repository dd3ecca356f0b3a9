/*
 * Turns a drawn table into rows of text, has the chosen format write them, and hands the result
 * over as a download. Both exports take the same path through save, which reports success or
 * failure in a toast and does not throw to its caller when writing fails.
 */
import { withFormulaSources } from '~/composables/markdown/formulaSources'
import { isDesktop } from '~/composables/service/desktop'
import { toCsv, toSpreadsheet } from '~/utils/markdown/table'
import { downloadBlob } from '~/utils/files/download-blob'

/**
 * The keys also appear in the toasts as the format's name.
 */
const FORMATS = {
  CSV: { extension: 'csv', type: 'text/csv;charset=utf-8', write: toCsv, logName: 'CSV' },
  Excel: { extension: 'xls', type: 'application/vnd.ms-excel;charset=utf-8', write: toSpreadsheet, logName: 'XLSX' },
}

/** Saves a drawn table as a file. */
export function useTableExport() {
  const toast = useToast()
  const { t } = useNuxtApp().$i18n
  const exporting = ref(false)

  function save(format: keyof typeof FORMATS, table: HTMLTableElement, name?: string) {
    const { extension, type, write, logName } = FORMATS[format]
    exporting.value = true
    try {
      // A given name is used as it is, with no extension added; otherwise the current time in
      // milliseconds makes one, such as table-1700000000000.csv.
      downloadBlob(new Blob([write(readCells(table))], { type }), name ?? `table-${Date.now()}.${extension}`)
      // The host tells by itself where it saved the file.
      if (!isDesktop()) toast.add({ title: t('feed.table.exported'), description: t('feed.table.exportedHint', { format }), color: 'success', icon: 'i-lucide-check' })
    } catch (error) {
      console.error(`${logName} Export Error:`, error)
      toast.add({ title: t('feed.table.notExported'), description: t('feed.table.notExportedHint', { format }), color: 'error', icon: 'i-lucide-x' })
    } finally {
      // Runs after a failure too, so the flag can't stay set.
      exporting.value = false
    }
  }

  return {
    exporting: readonly(exporting),
    exportToCSV: (table: HTMLTableElement, name?: string) => save('CSV', table, name),
    exportToXLSX: (table: HTMLTableElement, name?: string) => save('Excel', table, name),
  }
}

/**
 * Reads a clone, as formulas are swapped for their sources in place. The first header row leads if
 * there is one, then come the rows of every table body in order.
 */
function readCells(drawn: HTMLTableElement): string[][] {
  const table = withFormulaSources(drawn.cloneNode(true) as HTMLTableElement)
  const head = table.tHead?.rows[0]
  const body = [...table.tBodies].flatMap(({ rows }) => [...rows])
  return [...(head ? [head] : []), ...body].map(({ cells }) => [...cells].map(({ textContent }) => textContent.trim()))
}
