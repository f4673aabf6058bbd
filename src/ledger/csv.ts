import { Failure } from './failure'

export interface CsvRow {
  /** As a spreadsheet numbers it: blank rows count, line breaks inside a cell don't. */
  number: number
  /** Exactly as they stand in the file. */
  cells: string[]
}

/** Reads all rows in which something stands. They may differ in length. */
export function readCsv(text: string, delimiter = ','): CsvRow[] {
  const rows: CsvRow[] = []
  let number = 1
  let cells: string[] = []
  let cell = ''
  let quoted = false

  function endRow() {
    cells.push(cell)
    if (cells.some((content) => content.trim())) rows.push({ number, cells })
    number += 1
    cells = []
    cell = ''
  }

  for (let at = text.startsWith('\uFEFF') ? 1 : 0; at < text.length; at++) {
    const sign = text[at]!
    if (quoted) {
      if (sign !== '"') cell += sign
      else if (text[at + 1] === '"') cell += text[++at]
      else quoted = false
    } else if (sign === '"') {
      if (cell) throw new Failure('CSV 引号格式无效')
      quoted = true
    } else if (sign === delimiter) {
      cells.push(cell)
      cell = ''
    } else if (sign === '\n' || sign === '\r') {
      if (sign === '\r' && text[at + 1] === '\n') at += 1
      endRow()
    } else {
      cell += sign
    }
  }
  if (quoted) throw new Failure('CSV 引号没有闭合')
  endRow()
  return rows
}

/** Each cell is read again as it was. */
export const writeCsv = (rows: string[][]): string =>
  rows.map((cells) => `${cells.map(quoted).join(',')}\r\n`).join('')

const quoted = (cell: string) => (/[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell)

// A spreadsheet runs what begins like a formula. An apostrophe before it makes it a text.

export const asSpreadsheetText = (text: string) =>
  /^'*[=+\-@]/.test(text) && !/^[+-]\d+(\.\d+)?$/.test(text) ? `'${text}` : text

export const fromSpreadsheetText = (cell: string) => cell.replace(/^'(?='*[=+\-@])/, '')
