import { getActiveBookId } from '@/storage/active-book'
import { ask } from '../requests/ask'
import { LONGEST_WAIT } from '../requests/request'
import { sendFirst } from '../sync/send-first'

// The server knows a bill again only when the record of it has arrived there.

const way = { patience: LONGEST_WAIT }

/** Brings a dozen bills that the server keeps for trying it out into the active book. */
export async function importWorkspaceSample() {
  const book_id = getActiveBookId()
  await sendFirst('导入')
  return ask('POST /api/import/workspace-sample', { book_id }, '导入失败', way)
}

/** Brings the bills of a CSV file into the active book, or exactly those in these `lines`, whatever the book has. */
export async function uploadCsvImport(file: File, lines?: number[]) {
  const book_id = getActiveBookId()
  const body = new FormData()
  body.set('file', file)
  if (lines) body.set('lines', lines.join())
  await sendFirst('导入')
  return ask('POST /api/import/csv-upload', { book_id, body }, '上传解析失败', way)
}
