import { LONGEST_NOTES, normalizeTransaction } from '@/ledger/records'
import { entryTags, mergeTagPatch } from '@/ledger/tags'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import { RecordRow } from '@/protocol/events'
import type { Journal } from '../journal/journal'
import { isLike } from '../requests/descriptions'
import { Rejection } from './booking'

const isRecordRow = isLike(RecordRow)

/**
 * What a device keeps or sends beside the record itself. Who made it, which debt it settled, and that it went with its whole
 * book, is never for a device to say.
 */
const BESIDE = new Set(
  'sync_status transfer related_ids creator_id creator_name creator_emoji settlement is_cleared'.split(' '),
)

/** Whatever is booked has to reach every device of the book. */
const MOST_BYTES = 2 ** 20

export const isTooLarge = (content: object, most = MOST_BYTES) =>
  Buffer.byteLength(JSON.stringify(content)) > most

/** Whatever a record holds beside its notes: it is stored again with every change. */
const MOST_BYTES_BESIDE = 2 ** 15

export function recordFields(payload: TransactionPayload): TransactionRow {
  const fields = Object.entries(payload).filter(([field]) => !BESIDE.has(field))
  return Object.fromEntries(fields) as unknown as TransactionRow
}

/** Refuses what no device could read. What it lets through keeps the form in which it was sent. */
export function checkRecord(row: TransactionRow, currency: string): TransactionRow {
  if (!isRecordRow(row)) throw new Rejection('INVALID', '流水内容无效')
  const { amount_minor } = normalizeTransaction({ currency, ...row })
  if ((row.currency ?? currency) !== currency) throw new Rejection('INVALID', '流水币种与账本不一致')
  const { notes: _, raw_notes: __, ...beside } = row
  if (isTooLarge(beside, MOST_BYTES_BESIDE)) throw new Rejection('INVALID', '流水内容过大')
  return { ...row, currency, amount_minor }
}

/**
 * Nobody loses a record over its notes. Those of an older device may be longer than anybody can write today, and lose their
 * end; what the record had before stays whole.
 */
export function shortenNotes(row: TransactionRow, stored?: TransactionRow): TransactionRow {
  const shorten = (field: 'notes' | 'raw_notes') => {
    const longest = Math.max(LONGEST_NOTES, stored?.[field]?.length ?? 0)
    const text = row[field]
    // Half an emoji is none.
    return text && text.length > longest
      ? { [field]: text.slice(0, longest).replace(/[\uD800-\uDBFF]$/, '') }
      : {}
  }
  return { ...row, ...shorten('notes'), ...shorten('raw_notes') }
}

/** The record as a change leaves it. The change may name only some fields. */
export function mergeRecord(stored: TransactionRow, patch: Partial<TransactionRow>): TransactionRow {
  const merged = { ...stored, ...patch, ...mergeTagPatch(patch, stored), version: stored.version! + 1 }
  if (patch.amount !== undefined && patch.amount_minor === undefined) delete merged.amount_minor
  if (patch.notes === null) merged.notes = ''
  return merged
}

export function assertVersion(payload: TransactionPayload, stored: TransactionRow) {
  if (payload.version !== stored.version) throw new Rejection('CHANGED', '流水已在另一设备上修改，请核对')
}

/** The notes with the tag in front, as searches and exports read them. */
export function rawNotes(row: TransactionRow): string {
  const [tag] = entryTags(row)
  return tag ? `#${tag} ${row.notes ?? ''}`.trim() : (row.notes ?? '')
}

/** A new record as it is stored. */
export function withRawNotes(checked: TransactionRow): TransactionRow {
  const row = shortenNotes(checked)
  return row.raw_notes === undefined ? { ...row, raw_notes: rawNotes(row) } : row
}

/**
 * Makes sure that the account of a record exists. Another device may have deleted it while this record was on its way: it
 * comes back, since money booked on no account would leave every balance in doubt.
 */
export function bringBackAccount(journal: Journal, accountId?: string | null) {
  if (!accountId) return
  const account = journal.find('account', accountId)
  if (!account) throw new Rejection('NOT_FOUND', '所选账户不存在')
  if (account.action !== 'DELETE') return
  const { is_deleted: _, ...row } = account.row
  journal.write('account', 'CREATE', row)
}
