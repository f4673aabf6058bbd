import { Failure } from '@/base/failure'
import type { ImportResult } from '@/protocol/bill-import'
import { detailOr } from '../requests/ask-server'
import { bookFetch } from '../requests/book-fetch'
import { sendFirst } from '../sync/send-first'

/** Brings a dozen bills that the server keeps for trying it out into the active book. */
export const importWorkspaceSample = () => importInto('/api/import/workspace-sample', '导入失败')

/** Brings the bills of a CSV file into the active book. */
export function uploadCsvImport(file: File) {
  const form = new FormData()
  form.set('file', file)
  return importInto('/api/import/csv-upload', '上传解析失败', form)
}

/** The server knows a bill again only when the record of it has arrived there. */
async function importInto(path: string, otherwise: string, body?: FormData): Promise<ImportResult> {
  await sendFirst('导入')
  const reply = await bookFetch(path, { method: 'POST', body })
  if (!reply.ok) throw new Failure(await detailOr(otherwise)(reply))
  return reply.json()
}
