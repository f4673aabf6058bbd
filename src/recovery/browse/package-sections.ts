/*
 * Turns an opened recovery package into what a reader browses: sections with their counts, the
 * records of one section, a title for each record and its full text. The settings beside the
 * ledger data are treated as one more section, `sidecars`, so callers need not know that they lie
 * elsewhere in the package. `newestFirst` is meant to run once after opening, and the other
 * functions keep the order that they find.
 */
import { finishInSlices, sortInBatches } from '@/base/slices'
import { formatLocalDate } from '@/ledger/calendar'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { compareEntriesDesc } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'
import type { RecoveryPackage, Section } from '../package/recovery-package'
import { changeFace, entryFace, type RecordFace } from '../record-face'

export type PackageSection = Section | 'sidecars'

/** Whatever fields a record of a section has. */
export type PackedRecord = Record<string, any>

const NAMES: Record<PackageSection, string> = {
  transactions: '流水',
  outbox_events: '原始待同步操作',
  meta: '资料与同步元数据',
  local_attachments: '附件清单',
  conflicts: '冲突',
  recovery_archive: '恢复记录',
  remote_entities: '云端实体缓存',
  bootstrap_rows: '同步暂存流水',
  projection_rows: '计算基线流水',
  sidecars: '本地设置与计划缓存',
}

/** In the order of the package. */
export const listSections = ({ data, sidecars }: RecoveryPackage) =>
  Object.entries({ ...data, sidecars }).map(([section, records]) => ({
    value: section as PackageSection,
    text: `${NAMES[section as PackageSection] ?? section}（${records.length.toLocaleString()}）`,
  }))

/**
 * The counterpart of `listSections`: a `value` from there finds its records here.
 */
export const recordsOf = ({ data, sidecars }: RecoveryPackage, section: PackageSection): PackedRecord[] =>
  section === 'sidecars' ? sidecars : data[section]

/** The package as it is read: the file has its records in the order of their random ids. */
export async function newestFirst(opened: RecoveryPackage): Promise<RecoveryPackage> {
  const { data } = opened
  const transactions = await finishInSlices(sortInBatches(data.transactions, compareEntriesDesc))
  // Gives a new package object and shares all but the entries with the one passed in.
  return { ...opened, data: { ...data, transactions } }
}

export function faceOf(section: PackageSection, record: PackedRecord): RecordFace {
  // The order of the checks matters. The section decides first, then what the record carries: a
  // change, a dated row, a list of changes. A conflict that holds an `event` is thus named after
  // that change.
  const { event, row, events, created_at } = record
  if (section === 'transactions') return entryFace(record as TransactionRow)
  if (section === 'outbox_events') return changeFace(record as OutboxEvent)
  if (event) return changeFace(event)
  if (row?.trans_date) return entryFace(row)
  const time = created_at ? [formatLocalDate(created_at)] : []
  if (events) return { title: `${events.length} 项操作`, facts: time }
  // With `||` an empty name counts as none, too. A record with an empty `filename` and the key `a`
  // is called `a`.
  return { title: record.filename || record.payload?.name || record.key || record.id || '记录', facts: time }
}

/** As it lies in the file, but for the bytes of a picture. */
export function recordText(section: PackageSection, record: PackedRecord): string {
  // Takes the bytes off a copy, so the record itself keeps them.
  const { data_url: _, ...description } = record
  const shown =
    section === 'local_attachments' ? { ...description, binary: '附件字节已保存于恢复包中' } : record
  return JSON.stringify(shown, null, 2)
}
