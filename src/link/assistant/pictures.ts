import type { UploadedAttachment } from '@/protocol/attachments'
import type { ImportCommit, ReceiptCommit, ReceiptPatch } from '@/protocol/picture-drafts'
import { ask } from '../requests/ask'
import { LONGEST_WAIT } from '../requests/request'
import { newKey, readWork } from './drafts'

/** Brings pictures to the household's server, and gives them in their order. */
export async function uploadAttachments(files: File[], bookId: string): Promise<UploadedAttachment[]> {
  const body = new FormData()
  for (const file of files) body.append('files', file)
  body.set('book_id', bookId)
  const way = { patience: LONGEST_WAIT }
  return (await ask('POST /api/v1/attachments', { body }, '上传附件失败', way)).items
}

export const createReceiptJob = (book_id: string, attachment_ids: string[], timezone = 'Asia/Shanghai') =>
  ask(
    'POST /api/v1/ai/receipt-jobs',
    { key: newKey('receipt_job'), body: { book_id, attachment_ids, timezone } },
    '创建小票解析任务失败',
  )

export const fetchReceiptDraft = (id: string) =>
  readWork(ask('GET /api/v1/ai/receipts/:id', { id }, '获取小票草稿失败'))

export const updateReceiptDraft = (id: string, body: ReceiptPatch) =>
  ask('PATCH /api/v1/ai/receipts/:id', { id, body }, '更新小票草稿失败')

export const commitReceiptDraft = (id: string, body: ReceiptCommit) =>
  ask('POST /api/v1/ai/receipts/:id/commit', { id, key: newKey('receipt_commit'), body }, '提交小票入账失败')

export const createScreenshotImportJob = (book_id: string, attachment_ids: string[]) =>
  ask(
    'POST /api/v1/ai/import-jobs',
    { key: newKey('import_job'), body: { book_id, attachment_ids } },
    '创建截图导入任务失败',
  )

export const fetchImportBatch = (id: string) =>
  readWork(ask('GET /api/v1/import-batches/:id', { id }, '获取导入候选批次失败'))

export const commitImportBatch = (id: string, body: ImportCommit) =>
  ask(
    'POST /api/v1/import-batches/:id/commit',
    { id, key: newKey('import_commit'), body },
    '提交批量入账失败',
  )
