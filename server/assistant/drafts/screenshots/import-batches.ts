import { randomUUID } from 'node:crypto'
import { Failure } from '@/base/failure'
import { formatMinorUnits } from '@/ledger/money'
import type { ImportBatch, ImportCommit } from '@/protocol/picture-drafts'
import { requireMembership } from '../../../books/require-book'
import type { Membership } from '../../../requests/membership'
import { openJournal } from '../../../journal/journal'
import type { Database } from '../../../database/database'
import { findBillCategory } from '../../../import/import-bills'
import type { Draft as RecordDraft } from '../../../records/book-records'
import { Refusal } from '../../../requests/refusal'
import type { Models } from '../../model/choose-model'
import type { Draft } from '../drafts'
import type { Worker } from '../jobs'
import { readByModel } from '../read-by-model'
import { composeDraft, recordOf } from '../../reading/compose-draft'
import type { ReadPicture } from '../../../pictures/read-pictures'
import { chooseAccount, readEach, type Pictures } from '../request-reading'
import { isWhole, markDuplicates, sourceOf } from './mark-duplicates'
import { mergePayments } from '../../../pictures/screenshots/merge-payments'
import type { PaymentRead } from '../../../pictures/screenshots/read-payments'
import { readLines, readScreenshot } from '../../../pictures/screenshots/read-screenshot'

export type Payments = (PaymentRead & { id: string })[]

export const screenshotWorker =
  (models: Models, read: ReadPicture): Worker =>
  async (draft: Draft<Pictures>, cancelled) => {
    const { database } = models
    const { today } = draft.request
    const { currency } = requireMembership(database, draft.user_id, draft.book_id)
    const told = await readByModel(models, draft, 'screenshot', cancelled)
    const lists = told?.pictures.map((lines) => readLines(lines, today, currency))
    // A picture in which it has found nothing may still be readable here.
    const byModel = lists?.every(({ length }) => length) ? lists : undefined
    let failure: Failure | undefined
    /** One that can't be read keeps nobody from booking what the others show. */
    const passOver = (error: unknown) => {
      if (!(error instanceof Failure)) throw error
      failure ??= error
      return []
    }
    const readOne = (picture: Buffer) =>
      read(picture, cancelled, (look) => readScreenshot(look, today, currency), draft.user_id).catch(passOver)
    const found = byModel ?? (await readEach(database, draft, readOne))
    const payments = mergePayments(found)
    if (!payments.length) throw failure ?? new Failure('截图里没有找到账单流水，请选择账单列表的截图')
    const empty = found.flatMap(({ length }, place) => (length ? [] : place + 1))
    return {
      result: payments.map((payment): Payments[number] => ({ id: randomUUID(), ...payment })),
      missing: empty.length
        ? `第 ${empty.join('、')} 张截图里没有读到账单流水，如有遗漏请单独再选一次`
        : undefined,
      settle: byModel && told?.charge,
    }
  }

/** The payments, and what the book knows of them by now. */
export function describeBatch(
  database: Database,
  book: Membership,
  { id, version, result }: Draft<Pictures, Payments>,
): ImportBatch {
  const payments = result!
  const states = markDuplicates(openJournal(database, book), payments)
  return {
    id,
    version,
    candidates: payments.map(({ id: candidate, merchant, day, time, kind = null, amount_minor }, index) => ({
      id: candidate,
      state: states[index]!,
      merchant,
      occurred_at_local: day ? [day, time].filter(Boolean).join(' ') : null,
      kind,
      amount: amount_minor ? formatMinorUnits(amount_minor, book.currency) : null,
    })),
  }
}

/** The records of the payments that are ticked. */
export function recordsOf(
  database: Database,
  book: Membership,
  payments: Payments,
  { items, default_account_id }: ImportCommit,
): RecordDraft[] {
  const journal = openJournal(database, book)
  const [categories, accounts] = [journal.listLive('category'), journal.listLive('account')]
  const ticked = new Set(
    items.filter(({ included = true }) => included).map(({ candidate_id }) => candidate_id),
  )
  const chosen = payments.filter(({ id }) => ticked.has(id))
  if (!chosen.length) throw new Refusal(422, '请至少勾选一笔')
  return chosen.map((payment) => {
    const { merchant, time } = payment
    if (!isWhole(payment)) {
      throw new Refusal(
        422,
        `「${merchant || '未命名交易'}」不是收入或支出，或者缺少日期、金额，不能入账，请取消勾选`,
      )
    }
    const { day, kind, amount_minor } = payment
    const draft = composeDraft(
      {
        type: kind,
        amount_minor,
        trans_date: day,
        trans_time: time,
        category: findBillCategory({ type: kind, category: '', notes: merchant }, categories),
        account: chooseAccount(accounts, default_account_id),
        notes: merchant,
        ambiguities: [],
      },
      book.currency,
    )
    return { ...recordOf(draft, 'AI_SCREENSHOT'), source_ref: sourceOf(payment) }
  })
}
