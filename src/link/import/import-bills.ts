import { Failure } from '@/ledger/failure'
import type { ImportResult } from '@/protocol/bill-import'
import { captureIdentity } from '@/storage/identity'
import { countSendableEvents } from '@/storage/outbox'
import { assertSameBook } from '../books/same-book'
import { detailOr } from '../requests/ask-server'
import { bookFetch } from '../requests/book-fetch'
import { syncNow } from '../sync/sync-engine'

/** Brings a dozen bills that the server keeps for trying it out into the active book. */
export const importWorkspaceSample = () => importInto('/api/import/workspace-sample', '导入失败')

/** Brings the bills of a CSV file into the active book. */
export function uploadCsvImport(file: File) {
  const form = new FormData()
  form.set('file', file)
  return importInto('/api/import/csv-upload', '上传解析失败', form)
}

/** The server knows a bill again only when the record of it has arrived there, so this device first sends all it has. */
async function importInto(path: string, otherwise: string, body?: FormData): Promise<ImportResult> {
  const identity = captureIdentity()
  await syncNow()
  assertSameBook(identity, '账号或账本已切换，已取消旧响应')
  if (countSendableEvents()) throw new Failure('本机还有账目没有同步，请等首页显示「已同步」后再导入')
  const reply = await bookFetch(path, { method: 'POST', body })
  if (!reply.ok) throw new Failure(await detailOr(otherwise)(reply))
  return reply.json()
}
