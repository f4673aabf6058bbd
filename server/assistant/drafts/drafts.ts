import { randomUUID } from 'node:crypto'
import type { AiJobState, DraftCommitted } from '@/protocol/ai-drafts'
import type { Membership } from '../../requests/membership'
import { requireMembership } from '../../books/require-book'
import { assertMay } from '../../books/rights'
import type { Database } from '../../database/database'
import { Refusal } from '../../requests/refusal'

// Drafts belong to whoever asked for them, and to the book for which they asked. Each is booked once.

export type DraftKind = 'text' | 'receipt' | 'screenshot'

export interface Draft<Request = unknown, Result = unknown> {
  id: string
  user_id: string
  book_id: string
  kind: DraftKind
  /** What was asked. */
  request: Request
  /** Rises with every change. */
  version: number
  /** Nothing as long as somebody works on it. */
  result: Result | null
  committed: DraftCommitted | null
}

type Stored = Omit<Draft, 'request' | 'result' | 'committed'> &
  Record<'request' | 'result' | 'committed', string>

const read = <Request, Result>({ request, result, committed, ...draft }: Stored): Draft<Request, Result> => ({
  ...draft,
  request: JSON.parse(request),
  result: JSON.parse(result),
  committed: JSON.parse(committed),
})

/** The draft of an earlier request with the same key, if there is one. */
export function findRequested<Request, Result>(
  database: Database,
  { id: book_id, user_id }: Membership,
  kind: DraftKind,
  key: string,
): Draft<Request, Result> | undefined {
  const stored = database.get<Stored>(
    `SELECT * FROM ai_drafts WHERE user_id = ? AND book_id = ? AND kind = ? AND request_key = ?
     ORDER BY created_at DESC LIMIT 1`,
    user_id,
    book_id,
    kind,
    key,
  )
  return stored && read(stored)
}

export function addDraft<Request, Result>(
  database: Database,
  { id: book_id, user_id }: Membership,
  kind: DraftKind,
  { key, request, result = null }: { key: string; request: Request; result?: Result | null },
): Draft<Request, Result> {
  const draft = {
    id: randomUUID(),
    user_id,
    book_id,
    kind,
    request,
    version: 1,
    result,
    committed: null,
  }
  database.run(
    `INSERT INTO ai_drafts (id, user_id, book_id, kind, request_key, request, result, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    draft.id,
    user_id,
    book_id,
    kind,
    key,
    JSON.stringify(request),
    JSON.stringify(result),
    new Date().toISOString(),
  )
  return draft
}

/** Someone's own draft, with the book that it is for. Others' drafts do not exist for them. */
export function requireDraft<Request, Result>(
  database: Database,
  userId: string,
  kind: DraftKind,
  id: string,
): { draft: Draft<Request, Result>; book: Membership } {
  const query = 'SELECT * FROM ai_drafts WHERE id = ? AND user_id = ? AND kind = ?'
  const stored = database.get<Stored>(query, id, userId, kind)
  if (!stored) throw new Refusal(404, '这份草稿已不存在，请重新识别')
  return { draft: read(stored), book: requireMembership(database, userId, stored.book_id) }
}

export function assertRead({ result }: Draft) {
  if (!result) throw new Refusal(409, '识别还没有完成，请稍候')
}

export const readDraft = <Request, Result>(database: Database, id: string): Draft<Request, Result> =>
  read(database.get<Stored>('SELECT * FROM ai_drafts WHERE id = ?', id)!)

/**
 * Keeps what the person has changed, and gives the draft as it stands then. The same change may come again because its
 * answer was lost, or that to the commit: what is booked stays as it is.
 */
export function changeDraft<Request, Result>(
  database: Database,
  draft: Draft<Request, Result>,
  version: number,
  change: (result: Result) => Result,
): Draft<Request, Result> {
  if (draft.committed) return draft
  assertRead(draft)
  const result = change(draft.result!)
  const kept = JSON.stringify(result)
  if (version === draft.version - 1 && kept === JSON.stringify(draft.result)) return draft
  assertNewest(draft, version)
  const changed = { ...draft, version: draft.version + 1, result }
  database.run('UPDATE ai_drafts SET version = ?, result = ? WHERE id = ?', changed.version, kept, draft.id)
  return changed
}

function assertNewest(draft: Draft, version: number) {
  if (version !== draft.version) throw new Refusal(409, '这份草稿已在别处修改，请重新打开后核对')
}

/** Books a draft for whoever may add to the book. However often it is asked for, it is booked once. */
export function commitDraft<Request, Result>(
  database: Database,
  { draft, book }: { draft: Draft<Request, Result>; book: Membership },
  version: number,
  bookIt: (draft: Draft<Request, Result>) => string[],
): DraftCommitted {
  if (draft.committed) return draft.committed
  assertMay(book, 'add')
  assertRead(draft)
  assertNewest(draft, version)
  return database.transaction(() => {
    const transaction_ids = bookIt(draft)
    const committed = { message: `已记入 ${transaction_ids.length} 笔`, transaction_ids }
    const keep = 'UPDATE ai_drafts SET committed = ? WHERE id = ?'
    database.run(keep, JSON.stringify(committed), draft.id)
    return committed
  })
}

/** How the work on a draft stands. What the rules read at once was never any work. */
export function latestJob(database: Database, draftId: string) {
  return database.get<{ job_id: string; state: AiJobState }>(
    'SELECT id AS job_id, state FROM ai_jobs WHERE draft_id = ? ORDER BY position DESC LIMIT 1',
    draftId,
  )
}
