import { Failure } from './failure'

export interface CsvRow {
  /** As a spreadsheet numbers it: blank rows count, line breaks inside a cell don't. */
  number: number
  /** Exactly as they stand in the file. */
  cells: string[]
}

/** No list has more columns, and a file of millions would stop everything else. */
const MOST_CELLS = 1_000

/** UTF-8, or else GB18030, as many banks write. A name that was cut off amid a character tells nothing of the whole file. */
export function decodeCsv(content: ArrayBuffer | Uint8Array): string {
  const beginning = content.slice(0, 2 ** 16)
  const encoding = ['utf-8', 'gb18030'].find((name) =>
    isReadable(new TextDecoder(name).decode(beginning, { stream: true })),
  )
  if (!encoding) throw new Failure('文件的编码无法识别，请保存为 UTF-8 或 GB18030 后再试')
  return new TextDecoder(encoding).decode(content)
}

function isReadable(text: string): boolean {
  const count = (signs: RegExp) => text.match(signs)?.length ?? 0
  return count(/[\uFFFD\0]/g) <= count(/\p{Script=Han}/gu)
}

export const isFilled = ({ cells }: CsvRow) => cells.some((content) => content.trim())

/** All rows, which may differ in length, one by one: some files end in so many blank ones that they would fill the memory. */
export function* csvRows(text: string, delimiter = ','): Generator<CsvRow, void> {
  const signs = new RegExp(`["\\r\\n${delimiter}]`, 'g')
  let number = 1
  let cells: string[] = []
  let cell = ''
  let at = text.startsWith('\uFEFF') ? 1 : 0

  while (at <= text.length) {
    signs.lastIndex = at
    const end = signs.exec(text)?.index ?? text.length
    cell += text.slice(at, end)
    const sign = text[end]
    at = end + 1
    if (sign === '"') {
      if (cell) throw new Failure('CSV 引号格式无效')
      ;[cell, at] = readQuoted(text, at)
      continue
    }
    cells.push(cell)
    if (cells.length > MOST_CELLS) throw new Failure(`第 ${number} 行的列太多，请核对文件`)
    cell = ''
    if (sign === delimiter) continue
    yield { number, cells }
    number += 1
    cells = []
    if (sign === '\r' && text[at] === '\n') at += 1
  }
}

/** Reads on from an opening quote. Gives what stands in it, and where the text goes on after the closing one. */
function readQuoted(text: string, from: number): [content: string, next: number] {
  let content = ''
  for (let at = from; ;) {
    const quote = text.indexOf('"', at)
    if (quote < 0) throw new Failure('CSV 引号没有闭合')
    content += text.slice(at, quote)
    if (text[quote + 1] !== '"') return [content, quote + 1]
    content += '"'
    at = quote + 2
  }
}

/** Each cell is read again as it was. */
export const writeCsv = (rows: string[][]): string =>
  rows.map((cells) => `${cells.map(quoted).join(',')}\r\n`).join('')

const quoted = (cell: string) => (/[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell)

// A spreadsheet runs what begins like a formula, and payment apps write a slash where they have nothing to say. An
// apostrophe before it makes either a text.

const MISREAD = /^['\s]*(?:[=+\-@＝＋－＠]|\/\s*$)/

export const asSpreadsheetText = (text: string) =>
  MISREAD.test(text) && !/^[+-]\d+(\.\d+)?$/.test(text) ? `'${text}` : text

export const fromSpreadsheetText = (cell: string) =>
  cell.startsWith("'") && MISREAD.test(cell) ? cell.slice(1) : cell
