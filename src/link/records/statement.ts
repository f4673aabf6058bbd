/*
 * Turns a question about days into the spreadsheet text of the active book and its record count.
 * The identity is captured once storage is ready and before the later waits: its book goes into
 * the request, and the closing check compares against it.
 */
import { Failure } from '@/base/failure'
import type { ExportQuestion } from '@/protocol/records'
import { captureIdentity } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import { assertSameBook } from '../books/same-book'
import { refusalOf } from '../requests/api-errors'
import { send } from '../requests/ask'
import { LONGEST_WAIT } from '../requests/request'
import { sendFirst } from '../sync/send-first'

export interface Statement {
  /** Empty when there was nothing to tell. */
  csv: string
  count: number
}

/** The records of the active book between two days, as the server writes them for a spreadsheet. */
export async function fetchStatement(days: ExportQuestion): Promise<Statement> {
  await ensureRepositoryReady()
  const identity = captureIdentity()
  if (!identity.bookId) throw new Failure('请先选择账本')
  await sendFirst('导出')
  const reply = await send(
    'GET /api/transactions/export/csv',
    { book_id: identity.bookId, query: days },
    { headers: { Accept: 'text/csv, application/json, */*' }, patience: LONGEST_WAIT },
  )
  if (reply.status === 401) throw new Failure('登录状态已失效，请重新登录后再试')
  if (!reply.ok) throw await refusalOf(reply, `导出失败 (HTTP ${reply.status})`)
  const csv = await reply.text()
  // Checked after the body is read, so a switch during the request or the download still discards
  // the text.
  assertSameBook(identity, '账号或账本已切换，已取消旧账本导出')
  // Text of nothing but white space becomes empty; other text stays untrimmed. Without the header
  // the count is 0.
  return { csv: csv.trim() && csv, count: Number.parseInt(reply.headers.get('X-Export-Count') ?? '0', 10) }
}
