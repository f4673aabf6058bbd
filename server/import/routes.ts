import { decodeCsv } from '@/base/csv'
import type { Household } from '../household'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { importBills } from './import-bills'
import SAMPLE from './sample.csv?raw'

const BILLS = { largestFile: 5 * 2 ** 20, otherwise: '文件超过 5 MiB，请拆分后再导入' }

export function importRoutes(app: App, { database }: Household) {
  serve(app, 'POST /api/import/csv-upload', { needs: 'add', form: BILLS }, ({ book, body }) => {
    const [file] = body.files.file ?? []
    if (!file) throw new Refusal(422, '请选择要导入的 CSV 文件')
    const { lines } = body.texts
    const chosen = lines === undefined ? undefined : new Set(lines.split(',').map(Number))
    return importBills(database, book, decodeCsv(file), chosen && ((line) => chosen.has(line)))
  })

  serve(app, 'POST /api/import/workspace-sample', { needs: 'add' }, ({ book }) =>
    // What is invented is no payment that the book has.
    importBills(database, book, SAMPLE, () => true),
  )
}
