import { sha256 } from '@/base/sha256'
import { getUserKey } from '@/platform/app-storage'
import { remember } from '@/platform/remember'
import type {
  AiJob,
  AiTextDraft,
  DraftCommitted,
  TextDraftChange,
  TextDraftCommit,
  TextDraftPatch,
  TextDraftRequest,
} from '@/protocol/ai-drafts'
import { captureIdentity } from '@/storage/identity'
import { assertSameBook } from '../books/same-book'
import { serverPath } from '../requests/addresses'
import { askServer, detailOr, get, keyedBy, messageOr, post } from '../requests/ask-server'
import { apiFetch } from '../requests/request'
import { sessionFetch } from '../requests/session-fetch'

/** For what is asked anew each time. */
export const newKey = (kind: string) =>
  `${kind}_${Date.now()}_${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`

/** Reads what the server works on, for whoever asked for it. */
export const readWork = <Answer>(path: string, otherwise: string) =>
  askServer<Answer>(sessionFetch, get(path), messageOr(otherwise), '账号或账本已切换，旧任务响应已忽略')

export const fetchAiJob = (id: string) =>
  readWork<AiJob>(serverPath`/api/v1/ai/jobs/${id}`, '查询 AI 任务状态失败')

/** Gives the job that does the work anew. */
export const retryAiJob = (id: string) =>
  askServer<AiJob>(
    apiFetch,
    keyedBy(crypto.randomUUID(), post(serverPath`/api/v1/ai/jobs/${id}/retry`)),
    messageOr('重试识别任务失败'),
  )

export const cancelAiJob = (id: string) =>
  askServer<AiJob>(
    apiFetch,
    keyedBy(crypto.randomUUID(), post(serverPath`/api/v1/ai/jobs/${id}/cancel`)),
    messageOr('取消识别任务失败'),
  )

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
  const draft = await askServer<AiTextDraft>(
    sessionFetch,
    keyedBy(used, post<TextDraftRequest>('/api/v1/ai/text-drafts', body)),
    detailOr('文本识别失败'),
    '账号或账本已切换，请重新查看草稿',
  )
  if (localStorage.getItem(slot) === used) localStorage.removeItem(slot)
  return draft
}

export const fetchTextDraft = (id: string) =>
  readWork<AiTextDraft>(serverPath`/api/v1/ai/text-drafts/${id}`, '获取文本草稿失败')

// What was begun for a book goes on when another one is opened: the server knows to which book a draft belongs.

export const updateTextDraft = (id: string, version: number, items: TextDraftChange[]) =>
  askServer<AiTextDraft>(
    apiFetch,
    {
      path: serverPath`/api/v1/ai/text-drafts/${id}`,
      method: 'PATCH',
      body: { version, items } satisfies TextDraftPatch,
    },
    detailOr('更新文本草稿失败'),
  )

export const commitTextDraft = (
  id: string,
  version: number,
  items: TextDraftChange[],
  defaultAccountId?: string,
) =>
  askServer<DraftCommitted>(
    apiFetch,
    keyedBy(
      newKey('text_commit'),
      post<TextDraftCommit>(serverPath`/api/v1/ai/text-drafts/${id}/commit`, {
        version,
        items,
        default_account_id: defaultAccountId,
      }),
    ),
    detailOr('提交文本记账失败'),
  )
