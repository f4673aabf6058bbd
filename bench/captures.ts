/*
 * Brings in one payment through the normal ingest, then writes copies of its capture, its entry
 * for the day and its source key straight into the meta store. The timers for opening and saving
 * are separate calls, to be made once the store holds that load.
 */
import { withCaptures, requireLedger } from '@/capture/capture-store'
import { ingestAutomationEvent } from '@/capture/ingest'
import { putListed } from '@/capture/kept-captures'
import { DEFAULT_AUTOMATION_SETTINGS } from '@/capture/settings/capture-settings'
import { formatLocalDate } from '@/ledger/calendar'
import { createTransaction } from '@/link/records/entries'
import { captureCandidateKeyPrefix, captureKey, keyWithin, sourceKey } from '@/storage/store/meta-keys'
import { getActiveRow } from '@/storage/views'
import { readAnew } from './ledger'
import { time } from './measure'

const SETTINGS = { ...DEFAULT_AUTOMATION_SETTINGS, blacklist_keywords: [] }

/** Lets one payment come in, and stand there as often as if it had come every few hours for years. */
export async function keepPayments(count: number) {
  const identity = requireLedger()
  const { userId, bookId } = identity
  const payment = {
    source_package: 'A11Y_WECHAT',
    source_event_id: 'breakfast',
    capture_user_id: userId,
    capture_book_id: bookId,
    merchant: '豆浆油条',
    amount: '12.50',
    occurred_at_epoch_ms: Date.now(),
    payment_channel: 'WECHAT',
    kind: 'EXPENSE',
    payment_flow: 'ACTIVE',
    active_proof: 'PAYMENT_ACTION',
    requires_review: false,
  }
  const { event, row } = await ingestAutomationEvent(payment, SETTINGS)
  // The copies need the finished record, so ingest must have given both an event and a row.
  const record = getActiveRow(row!.id)!
  await withCaptures(identity, 'readwrite', async (meta) => {
    for (let index = 0; index < count; index++) {
      // Suffixes start at -0, so the original ref is not reused and the first capture stays beside
      // the copies.
      const source = { ...event!.source, ref: `${event!.source.ref}-${index}` }
      // Three hours back per copy makes eight a day: index 8 lies exactly one day before the
      // original.
      const moment = event!.occurred_at_epoch_ms - index * 3 * 3_600_000
      const key = captureKey(bookId, source.ref)
      putListed(meta, { ...event!, key, source, occurred_at_epoch_ms: moment })
      const day = captureCandidateKeyPrefix(bookId, formatLocalDate(moment))
      meta.set(keyWithin(day, source.ref), { capture_key: key })
      // Many source keys lead to the same record; no further transactions are made.
      meta.set(sourceKey({ ...record, source_ref: source.ref }), record)
    }
  })
}

export const timeOpening = () => time(readAnew)

export const timeSaving = () =>
  time(() =>
    createTransaction({ type: 'EXPENSE', amount: '12.50', trans_date: '2027-01-01', notes: '豆浆油条' }),
  )
