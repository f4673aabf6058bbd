/*
 * Turns one preview row into what is shown of it: a title, two facts and the entry itself. Where
 * the verdict carries a row, its category name comes from the snapshot. Otherwise the raw old
 * record is read field by field, and whatever can't be read is left empty.
 */
import { withEntryNames } from '@/ledger/entry-names'
import type { TransactionRow } from '@/ledger/types'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import type { RecordFace } from '../record-face'
import type { LegacyRow } from './legacy-backup'
import type { LegacyPreviewRow } from './prepare-legacy-recovery'

const TYPES = new Map<unknown, string>([
  ['INCOME', '收入'],
  ['EXPENSE', '支出'],
  ['TRANSFER', '转账'],
])

export const typeName = (type: unknown) => TYPES.get(type) ?? '需核对类型'

export function legacyFace({ item, row }: LegacyPreviewRow, snapshot: RecoverySnapshot): RecordFace {
  const entry = row ? withNames(row, snapshot) : asFarAsReadable(item.raw)
  // A type that is not in the map has become empty text by now, so it gets the label that asks for
  // a check.
  const type = typeName(entry.type)
  const title = entry.notes || entry.category_name || type
  return { title, facts: [entry.trans_date || '日期待核对', type], entry }
}

const withNames = (row: TransactionRow, { categories }: RecoverySnapshot) =>
  withEntryNames(
    row,
    categories.find(({ id }) => id === row.category_id),
  )

/** Old data may hold anything. */
const asFarAsReadable = ({ type, amount, amount_minor, currency, notes, trans_date }: LegacyRow) =>
  ({
    type: TYPES.has(type) ? type : '',
    amount: textOf(amount),
    amount_minor: amount === undefined ? amount_minor : undefined,
    currency: textOf(currency) || undefined,
    notes: textOf(notes),
    trans_date: textOf(trans_date),
  }) as TransactionRow

/**
 * Objects, null and missing values give empty text, which lets the fallbacks for title and date
 * take over.
 */
const textOf = (value: unknown) => (['string', 'number'].includes(typeof value) ? String(value) : '')
