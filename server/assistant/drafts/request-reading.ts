import { formatLocalDate } from '@/ledger/calendar'
import { everydayAccounts } from '@/ledger/everyday-accounts'
import { Failure } from '@/base/failure'
import type { AccountRow } from '@/ledger/types'
import type { PicturesRequest } from '@/protocol/picture-drafts'
import { findAttachment, readPicture } from '../../attachments/attachments'
import { requireMembership } from '../../books/require-book'
import type { Membership } from '../../requests/membership'
import type { Database } from '../../database/database'
import { Refusal } from '../../requests/refusal'
import { addDraft, findRequested, latestJob, type Draft } from './drafts'
import type { Jobs } from './jobs'

/** Which pictures are to be read, and the day on which 昨天 was said in them. */
export interface Pictures {
  attachment_ids: string[]
  today: string
}

const LOST = '有图片没有上传成功，请重新选择'

/**
 * Starts to read pictures. Whoever asks for the same ones again finds the work that goes on, or the draft that is not booked
 * yet.
 */
export function requestReading(
  { database, jobs }: { database: Database; jobs: Jobs },
  book: Membership,
  kind: 'receipt' | 'screenshot',
  request: PicturesRequest,
): { job_id: string; draft_id: string } {
  const attachment_ids = [...new Set(request.attachment_ids)]
  const isInBook = (id: string) => findAttachment(database, id)?.book_id === book.id
  if (!attachment_ids.every(isInBook)) throw new Refusal(404, LOST)

  const key = [...attachment_ids].sort().join(' ')
  const former = findRequested<Pictures, unknown>(database, book, kind, key)
  const draft =
    former && !former.committed
      ? former
      : addDraft(database, book, kind, { key, request: { attachment_ids, today: formatLocalDate() } })
  const job = latestJob(database, draft.id)
  const isOfUse = job && ['QUEUED', 'RUNNING', 'SUCCEEDED'].includes(job.state)
  return { draft_id: draft.id, job_id: isOfUse ? job.job_id : jobs.start(draft.id).job_id }
}

/** Reads the pictures of a draft, one after the other, for as long as its owner is in the book. */
export async function readEach<Read>(
  database: Database,
  { user_id, book_id, request }: Draft<Pictures>,
  readOne: (picture: Buffer) => Promise<Read>,
): Promise<Read[]> {
  const pictures: Read[] = []
  for (const [place, id] of request.attachment_ids.entries()) {
    const picture = readPicture(database, id)
    if (!picture) throw new Failure(LOST)
    requireMembership(database, user_id, book_id)
    const sayWhich = (error: unknown) => {
      if (!(error instanceof Failure) || request.attachment_ids.length < 2) throw error
      throw new Failure(`${error.message}（第 ${place + 1} 张）`, { cause: error })
    }
    pictures.push(await readOne(picture).catch(sayWhich))
  }
  return pictures
}

/** The account that was chosen, else the first for everyday money. */
export const chooseAccount = (accounts: AccountRow[], chosen?: string | null) =>
  accounts.find(({ id }) => id === chosen) ?? everydayAccounts(accounts)[0]
