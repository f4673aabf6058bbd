import { csvRows, isFilled, type CsvRow } from '@/base/csv'
import { Failure } from '@/base/failure'
import { inBatches, type SlicedWork } from '@/base/slices'
import { findColumns, isHeader } from './columns'

/** A file of payments. Without a header that we know, all of it stands above. */
export interface Table {
  above: CsvRow[]
  header?: CsvRow
  lines: CsvRow[]
}

export const MOST_LINES = 5_000

/** Banks and payment apps write about the file first, and then its table. */
export function* readTable(text: string, tooLong: string, delimiter?: string): SlicedWork<Table> {
  const table: Table = { above: [], lines: [] }
  yield* inBatches(csvRows(text, delimiter), (row) => {
    if (!isFilled(row)) return
    if (table.header) table.lines.push(row)
    else if (isHeader(findColumns(row.cells))) table.header = row
    else table.above.push(row)
    if (table.lines.length > MOST_LINES || table.above.length > MOST_LINES + 1) throw new Failure(tooLong)
  })
  return table
}

export const allText = (rows: CsvRow[]) => rows.map(({ cells }) => cells.join(' ')).join('\n')
