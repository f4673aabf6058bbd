import { randomUUID } from 'node:crypto'
import { sentenceOf } from '@/base/failure'
import type { AiJob, AiJobState } from '@/protocol/ai-drafts'
import { requireMembership } from '../../books/require-book'
import type { Database } from '../../database/database'
import { Refusal } from '../../requests/refusal'
import type { App } from '../../requests/serve'
import { latestJob, readDraft, type Draft, type DraftKind } from './drafts'

/**
 * Makes the result of a draft, and gives a function that keeps what goes with it, such as what it has cost. What it throws is
 * told to the person, as far as it is a sentence for them; so is what is `missing` from the result.
 */
export type Worker = (
  draft: Draft<any, any>,
  cancelled: AbortSignal,
) => Promise<{ result: unknown; missing?: string; settle?: () => void }>

interface Job {
  id: string
  draft_id: string
  state: AiJobState
  error_code: string | null
}

interface OwnJob extends Job {
  kind: DraftKind
  book_id: string
}

export type Jobs = ReturnType<typeof createJobs>

const OTHERWISE = '这次没有识别成功，请重试'

/** Of one person. Pictures are read one after the other, and the others want theirs read, too. */
const MOST_WAITING = 10

/**
 * What takes longer than a request. Whatever the server was stopped in begins anew with its next start, but only once: it may
 * be what stops the server.
 */
export function createJobs(app: App, database: Database, workers: Partial<Record<DraftKind, Worker>>) {
  let isOpen = true
  const atWork = new Map<string, AbortController>()
  app.addHook('onClose', async () => void (isOpen = false))
  app.addHook('onReady', async () => {
    const waiting = `SELECT * FROM ai_jobs WHERE state IN ('QUEUED', 'RUNNING') ORDER BY position`
    for (const job of database.all<Job & { was_interrupted: 0 | 1 }>(waiting)) {
      if (job.was_interrupted) move(job.id, 'FAILED', OTHERWISE)
      else {
        database.run('UPDATE ai_jobs SET was_interrupted = 1 WHERE id = ?', job.id)
        begin(job)
      }
    }
  })

  function start(draftId: string): AiJob {
    assertFewWait(draftId)
    const job: Job = { id: randomUUID(), draft_id: draftId, state: 'QUEUED', error_code: null }
    database.run('INSERT INTO ai_jobs (id, draft_id, state) VALUES (?, ?, ?)', job.id, draftId, job.state)
    begin(job)
    return { job_id: job.id, state: job.state }
  }

  function assertFewWait(draftId: string) {
    const { count } = database.get<{ count: number }>(
      `SELECT count(*) AS count FROM ai_jobs JOIN ai_drafts ON ai_drafts.id = draft_id
       WHERE state IN ('QUEUED', 'RUNNING') AND user_id = (SELECT user_id FROM ai_drafts WHERE id = ?)`,
      draftId,
    )!
    if (count >= MOST_WAITING) throw new Refusal(429, '还有很多内容在识别，请等它们完成再试')
  }

  /** An error that nobody catches, such as that of a full disk, would end the server. */
  const begin = (job: Job) =>
    void work(job).catch((error) => console.error('A job was left unfinished:', error))

  async function work(job: Job) {
    const draft = readDraft(database, job.draft_id)
    const cancellation = new AbortController()
    atWork.set(job.id, cancellation)
    move(job.id, 'RUNNING')
    try {
      const { result, missing, settle } = await workers[draft.kind]!(draft, cancellation.signal)
      if (!isOpen) return
      database.transaction(() => {
        if (!move(job.id, 'SUCCEEDED', missing)) return
        settle?.()
        database.run('UPDATE ai_drafts SET result = ? WHERE id = ?', JSON.stringify(result), draft.id)
      })
    } catch (error) {
      if (isOpen) move(job.id, 'FAILED', sentenceOf(error, OTHERWISE))
    } finally {
      atWork.delete(job.id)
    }
  }

  /** Tells whether the job was still waited for. */
  const move = (id: string, state: AiJobState, error: string | null = null): boolean =>
    Boolean(
      database.get(
        `UPDATE ai_jobs SET state = ?, error_code = ? WHERE id = ? AND state IN ('QUEUED', 'RUNNING') RETURNING id`,
        state,
        error,
        id,
      ),
    )

  function require(userId: string, id: string): OwnJob {
    const job = database.get<OwnJob>(
      `SELECT ai_jobs.*, kind, book_id FROM ai_jobs JOIN ai_drafts ON ai_drafts.id = draft_id
       WHERE ai_jobs.id = ? AND user_id = ?`,
      id,
      userId,
    )
    if (!job) throw new Refusal(404, '这个识别任务已不存在，请重新识别')
    requireMembership(database, userId, job.book_id)
    return job
  }

  const find = (userId: string, id: string) => describe(require(userId, id))

  function cancel(userId: string, id: string): AiJob {
    const job = require(userId, id)
    if (move(id, 'CANCELLED')) atWork.get(id)?.abort()
    return find(userId, job.id)
  }

  /** Does the work anew. Whoever asks again gets what is at work already, or done. */
  function retry(userId: string, id: string): AiJob {
    const { draft_id } = require(userId, id)
    const latest = latestJob(database, draft_id)!
    if (!['FAILED', 'CANCELLED'].includes(latest.state)) return find(userId, latest.job_id)
    const next = database.transaction(() => {
      database.run(`UPDATE ai_jobs SET state = 'SUPERSEDED' WHERE id = ?`, latest.job_id)
      return start(draft_id)
    })
    return find(userId, next.job_id)
  }

  return { start, find, cancel, retry }
}

const describe = ({ id, state, error_code, kind, draft_id }: OwnJob): AiJob => ({
  job_id: id,
  state,
  error_code,
  ...(kind === 'receipt' && { receipt_id: draft_id }),
  ...(kind === 'screenshot' && { batch_id: draft_id }),
})
