import { sha256 } from '@/base/sha256'
import { getUserKey } from '@/platform/app-storage'
import { remember } from '@/platform/remember'
import type { AiTextDraft, TextDraftChange, TextDraftRequest } from '@/protocol/ai-drafts'
import { captureIdentity } from '@/storage/identity'
import { assertSameBook } from '../books/same-book'
import { ask } from '../requests/ask'

/** For what is asked anew each time. */
export const newKey = (kind: string) =>
  `${kind}_${Date.now()}_${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`

/** What the server works on is read for whoever asked for it, and for the book that they had open. */
export async function readWork<Answer>(answer: Promise<Answer>): Promise<Answer> {
  const identity = captureIdentity()
  const work = await answer
  assertSameBook(identity, '账号或账本已切换，旧任务响应已忽略')
  return work
}

export const fetchAiJob = (id: string) =>
  readWork(ask('GET /api/v1/ai/jobs/:id', { id }, '查询 AI 任务状态失败'))

/** Gives the job that does the work anew. */
export const retryAiJob = (id: string) =>
  ask('POST /api/v1/ai/jobs/:id/retry', { id, key: crypto.randomUUID() }, '重试识别任务失败')

export const cancelAiJob = (id: string) =>
  ask('POST /api/v1/ai/jobs/:id/cancel', { id, key: crypto.randomUUID() }, '取消识别任务失败')

/**
 * Has a sentence understood. Without a `key` of the caller's, a request whose answer was lost comes again with its former
 * one, even after the page was closed.
 */
export async function createTextDraft(
  bookId: string,
  text: string,
  executionMode: TextDraftRequest['execution_mode'] = 'auto',
  key?: string,
  answerId?: string,
): Promise<AiTextDraft> {
  const identity = captureIdentity()
  const asked = new TextEncoder().encode(JSON.stringify({ bookId, text, executionMode }))
  const slot = `cq_text_request_${getUserKey()}_${await sha256(asked)}`
  assertSameBook(identity, '账号或账本已切换，请重新发起识别')

  const used = remember(slot, key ?? localStorage.getItem(slot) ?? crypto.randomUUID())
  const body = { book_id: bookId, text, execution_mode: executionMode, answer_id: answerId }
  const draft = await ask('POST /api/v1/ai/text-drafts', { key: used, body }, '文本识别失败')
  assertSameBook(identity, '账号或账本已切换，请重新查看草稿')
  if (localStorage.getItem(slot) === used) localStorage.removeItem(slot)
  return draft
}

export const fetchTextDraft = (id: string) =>
  readWork(ask('GET /api/v1/ai/text-drafts/:id', { id }, '获取文本草稿失败'))

// What was begun for a book goes on when another one is opened: the server knows to which book a draft belongs.

export const updateTextDraft = (id: string, version: number, items: TextDraftChange[]) =>
  ask('PATCH /api/v1/ai/text-drafts/:id', { id, body: { version, items } }, '更新文本草稿失败')

export const commitTextDraft = (
  id: string,
  version: number,
  items: TextDraftChange[],
  default_account_id?: string,
) =>
  ask(
    'POST /api/v1/ai/text-drafts/:id/commit',
    { id, key: newKey('text_commit'), body: { version, items, default_account_id } },
    '提交文本记账失败',
  )
