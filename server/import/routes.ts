import { decodeCsv } from '@/base/csv'
import type { Household } from '../household'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { importBills } from './import-bills'
import SAMPLE from './sample.csv?raw'

const MEBIBYTE = 2 ** 20
const LARGEST_FILE = 5 * MEBIBYTE
/** A file that is a little too large is still heard, so that its sender learns why it is refused. */
const LARGEST_UPLOAD = LARGEST_FILE + MEBIBYTE

/** `app` takes forms. */
export function importRoutes(app: App, { database }: Household) {
  serve(
    app,
    'POST /api/import/csv-upload',
    { needs: 'add', bodyLimit: LARGEST_UPLOAD },
    async ({ book, body }) => {
      const file = body instanceof FormData ? body.get('file') : null
      if (!(file instanceof Blob)) throw new Refusal(422, '请选择要导入的 CSV 文件')
      if (file.size > LARGEST_FILE) throw new Refusal(413, '文件超过 5 MiB，请拆分后再导入')
      return importBills(database, book, decodeCsv(await file.arrayBuffer()))
    },
  )

  serve(app, 'POST /api/import/workspace-sample', { needs: 'add' }, ({ book }) => {
    return importBills(database, book, SAMPLE)
  })
}
