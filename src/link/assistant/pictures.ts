import type { DraftCommitted } from '@/protocol/ai-drafts'
import type { UploadedAttachment, UploadedAttachments } from '@/protocol/attachments'
import type {
  ImportBatch,
  ImportCommit,
  ImportJob,
  PicturesRequest,
  ReceiptCommit,
  ReceiptDraft,
  ReceiptJob,
  ReceiptPatch,
} from '@/protocol/picture-drafts'
import { Failure } from '@/base/failure'
import { serverPath } from '../requests/addresses'
import { askServer, detailOr, keyedBy, post } from '../requests/ask-server'
import { apiFetch } from '../requests/request'
import { newKey, readWork } from './drafts'

/** Brings pictures to the household's server, and gives them in their order. */
export async function uploadAttachments(files: File[], bookId: string): Promise<UploadedAttachment[]> {
  const body = new FormData()
  for (const file of files) body.append('files', file)
  body.set('book_id', bookId)
  const reply = await apiFetch('/api/v1/attachments', { method: 'POST', body })
  if (!reply.ok) throw new Failure(await detailOr('上传附件失败')(reply))
  const { items }: UploadedAttachments = await reply.json()
  return items
}

export const createReceiptJob = (book_id: string, attachment_ids: string[], timezone = 'Asia/Shanghai') =>
  askServer<ReceiptJob>(
    apiFetch,
    keyedBy(
      newKey('receipt_job'),
      post<PicturesRequest>('/api/v1/ai/receipt-jobs', { book_id, attachment_ids, timezone }),
    ),
    detailOr('创建小票解析任务失败'),
  )

export const fetchReceiptDraft = (id: string) =>
  readWork<ReceiptDraft>(serverPath`/api/v1/ai/receipts/${id}`, '获取小票草稿失败')

export const updateReceiptDraft = (id: string, body: ReceiptPatch) =>
  askServer<ReceiptDraft>(
    apiFetch,
    { path: serverPath`/api/v1/ai/receipts/${id}`, method: 'PATCH', body },
    detailOr('更新小票草稿失败'),
  )

export const commitReceiptDraft = (id: string, body: ReceiptCommit) =>
  askServer<DraftCommitted>(
    apiFetch,
    keyedBy(
      newKey('receipt_commit'),
      post<ReceiptCommit>(serverPath`/api/v1/ai/receipts/${id}/commit`, body),
    ),
    detailOr('提交小票入账失败'),
  )

export const createScreenshotImportJob = (book_id: string, attachment_ids: string[]) =>
  askServer<ImportJob>(
    apiFetch,
    keyedBy(
      newKey('import_job'),
      post<PicturesRequest>('/api/v1/ai/import-jobs', { book_id, attachment_ids }),
    ),
    detailOr('创建截图导入任务失败'),
  )

export const fetchImportBatch = (id: string) =>
  readWork<ImportBatch>(serverPath`/api/v1/import-batches/${id}`, '获取导入候选批次失败')

export const commitImportBatch = (id: string, body: ImportCommit) =>
  askServer<DraftCommitted>(
    apiFetch,
    keyedBy(
      newKey('import_commit'),
      post<ImportCommit>(serverPath`/api/v1/import-batches/${id}/commit`, body),
    ),
    detailOr('提交批量入账失败'),
  )
