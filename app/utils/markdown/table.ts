import { htmlEncode } from './html-encode.ts'
import { plainText, type MarkdownNode } from './nodes.ts'

/** Every cell is a text; the byte order mark tells spreadsheets the encoding. */
export function toCsv(rows: string[][]): string {
  return `\uFEFF${rows.map((cells) => cells.map(csvCell).join(',')).join('\n')}`
}

export function toSpreadsheet(rows: string[][]): string {
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<Workbook xmlns="urn:schemas-microsoft-com:office:spreadsheet" xmlns:o="urn:schemas-microsoft-com:office:office" xmlns:x="urn:schemas-microsoft-com:office:excel" xmlns:ss="urn:schemas-microsoft-com:office:spreadsheet" xmlns:html="http://www.w3.org/TR/REC-html40">',
    '<Worksheet ss:Name="Таблица">',
    '<Table>',
    ...rows.flatMap((cells) => ['<Row>', ...cells.map(spreadsheetCell), '</Row>']),
    '</Table>',
    '</Worksheet>',
    '</Workbook>',
  ].join('\n')
}

/** Rows of a table in the tree as lines with tabs. A table without a first heading is copied without its head. */
export function toTabbedText(rows: MarkdownNode[]): string {
  const [head, ...body] = rows.map((row) => 'children' in row ? row.children.map((cell) => plainText(cell).trim()) : [])
  if (!head) return ''
  return [head[0] ? head.join('\t') : '', ...body.map((cells) => cells.join('\t'))].join('\n')
}

function csvCell(text: string): string {
  const quoted = text.replaceAll('"', '""')
  return /[",\n\r]/.test(quoted) ? `"${quoted}"` : quoted
}

function spreadsheetCell(text: string): string {
  return `<Cell><Data ss:Type="String">${htmlEncode(text)}</Data></Cell>`
}
