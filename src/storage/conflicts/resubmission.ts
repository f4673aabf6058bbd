/*
 * Merges the refused local changes of a transaction group into a single new event that starts from
 * the server's row. foldChanges collects the fields in event order and rejects what cannot be
 * merged; a person's corrections then go on top, are brought into one form and are validated. The
 * result takes the server's version and, for a transfer, the ids of the rows in the snapshot. The
 * snapshot must have passed assertRecoverySnapshot first, since the transfer part does not check
 * that both legs are there.
 */
import { canonicalJson } from '@/base/canonical-json'
import { Failure } from '@/base/failure'
import { toMinorUnits } from '@/ledger/money'
import { isDeletedRow } from '@/ledger/records'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import type { RecordEvent } from '../changes/outbox-order'
import type { ConflictGroup } from './conflict-groups'

/** What a person may correct while the local change is sent again. */
export interface ResubmitPatch {
  amount?: string | number
  trans_date?: string
  trans_time?: string
  notes?: string | null
}

type SentFields = ResubmitPatch & Pick<TransactionRow, 'images'>

export interface Resubmission {
  /** Nothing when the server's state already is what the person wanted. */
  event?: RecordEvent
  warnings: string[]
}

const PATCHABLE = ['amount', 'trans_date', 'trans_time', 'notes']

/** Fields that follow from others, or that only one side keeps. */
const PASSED_OVER = new Set(
  (
    'id book_id version sync_status amount_minor created_at updated_at is_deleted category_name category_icon ' +
    'account_name creator_id creator_name creator_emoji confirmed_by related_ids raw_notes source_type source_ref'
  ).split(' '),
)

/** Folds every local change of the group into one new event on top of the server's state. */
export function resubmitChanges(
  group: ConflictGroup,
  snapshot: RecoverySnapshot,
  patch: ResubmitPatch = {},
): Resubmission {
  if (group.entity_type !== 'transaction') {
    throw new Failure('余额调账暂不支持自动重新提交，请采用云端后在账户页面重新明确调账')
  }
  const changes = group.events.filter((event) => event.entity_type === 'transaction')
  const last = changes.at(-1)
  if (!last) throw new Failure('没有可重新提交的本地意图')
  if (!Object.keys(patch).every((field) => PATCHABLE.includes(field))) {
    throw new Failure('重新提交仅支持金额、日期、时间与备注，其他字段需要在记账编辑页面处理')
  }

  const rows = new Map(snapshot.transactions.map((row) => [row.id, row]))
  const { fields, isDeletion } = foldChanges(changes, rows, last.payload.id)
  const target = rows.get(last.payload.id)
  // foldChanges has already thrown if the last change was an update of a missing or deleted row,
  // so here the last change is a deletion.
  if (!target || isDeletedRow(target)) {
    return { warnings: ['本地最后意图为删除，云端当前状态亦为已删除，双端已自动吻合。'] }
  }
  if (!snapshot.capabilities[isDeletion ? 'delete' : 'edit']) {
    throw new Failure('当前账本权限不足，不能重新提交此修改')
  }

  Object.assign(fields, patch)
  // Done before validation, so a text of five characters that is no time, such as 'abcde', still
  // fails as 'abcde:00'.
  if (fields.trans_time?.length === 5) fields.trans_time += ':00'
  if (fields.notes === null) fields.notes = ''
  const currency = currencyOf(target, snapshot)
  validateResubmitPatch(fields, currency)

  // A deletion leaves the merged fields out of the payload but keeps them as intent.
  const event: RecordEvent = {
    sync_id: crypto.randomUUID(),
    action: isDeletion ? 'DELETE' : 'UPDATE',
    entity_type: 'transaction',
    book_id: group.book_id,
    payload: {
      id: target.id,
      book_id: group.book_id,
      version: target.version,
      ...(isDeletion ? {} : withMinorUnits(fields, currency)),
      ...(target.type === 'TRANSFER' && legsOf(group, snapshot)),
    } as TransactionPayload,
    intent: fields,
    client_timestamp: Date.now(),
    retry_count: 0,
    state: 'PENDING',
  }
  return { event, warnings: warningsOf(group) }
}

export function validateResubmitPatch(patch: ResubmitPatch, currency: string) {
  const { amount, trans_date, trans_time, notes } = patch
  if (amount !== undefined) toMinorUnits(amount, currency)
  if (trans_date !== undefined && !isRealDate(trans_date)) {
    throw new Failure('流水日期无效，请使用真实的 YYYY-MM-DD 日期')
  }
  // Hours need two digits: '09:05' passes, while '9:05' and an empty text do not.
  if (trans_time !== undefined && !/^([01]\d|2[0-3]):[0-5]\d(:[0-5]\d)?$/.test(trans_time)) {
    throw new Failure('流水时间无效，请使用 HH:mm 或 HH:mm:ss；暂不支持清空时间')
  }
  if (notes !== undefined && notes !== null && typeof notes !== 'string') {
    throw new Failure('备注必须为文本或空值')
  }
}

function foldChanges(events: RecordEvent[], rows: Map<string, TransactionRow>, targetId: string) {
  const fields: SentFields = {}
  let isDeletion = false
  for (const { action, intent, payload } of events) {
    if (action === 'DELETE') {
      isDeletion = true
      continue
    }
    // An update before a deletion is accepted, as the deletion settles the outcome. One after it
    // would mean bringing the record back.
    if (isDeletion) {
      throw new Failure('本组包含删除后的更新或创建，不能推断恢复，请采用云端后重新明确记账')
    }
    // Looked up for each event, because changes in a transfer group may name either leg.
    const row = rows.get(payload.id)
    if (!row || isDeletedRow(row)) {
      throw new Failure('云端流水已删除或不存在，不能以 UPDATE 猜测复活，请采用云端后另建流水')
    }
    // Each leg of a transfer has receipts of its own.
    const patchable = row.id === targetId ? [...PATCHABLE, 'images'] : PATCHABLE
    // An event without an intent falls back to its whole payload. Assigning in event order lets
    // the later value win.
    Object.assign(fields, patchableFields(intent ?? payload, row, patchable))
  }
  return { fields, isDeletion }
}

function patchableFields(
  change: Record<string, unknown>,
  row: TransactionRow,
  patchable: string[],
): SentFields {
  const changed = Object.entries(change).filter(
    ([field, value]) => value !== undefined && !PASSED_OVER.has(field),
  )
  const patch = changed.filter(([field]) => patchable.includes(field))
  // A field outside the list is tolerated while it equals the server's value, as when a whole
  // payload repeats an unchanged category. It is then left out of the patch; a different value
  // throws instead of being dropped unnoticed.
  for (const [field, value] of changed) {
    const present = (row as unknown as Record<string, unknown>)[field]
    if (!patchable.includes(field) && canonicalJson(value) !== canonicalJson(present)) {
      throw new Failure(`本地草稿修改了不支持自动重提的字段 ${field}；请先采用云端，再明确编辑该字段`)
    }
  }
  return Object.fromEntries(patch)
}

function currencyOf(record: TransactionRow, { book }: RecoverySnapshot): string {
  const currency = record.currency ?? book.currency ?? 'CNY'
  // When the book names no currency, the record's own is accepted; a USD record in a CNY book is
  // refused.
  if (currency !== (book.currency ?? currency)) {
    throw new Failure('此流水币种与账本不同，暂不支持自动重提，请在编辑页面明确处理')
  }
  return currency
}

const withMinorUnits = (fields: SentFields, currency: string) =>
  fields.amount === undefined ? fields : { ...fields, amount_minor: toMinorUnits(fields.amount, currency) }

const legsOf = ({ batch_id }: ConflictGroup, { transactions }: RecoverySnapshot) => ({
  type: 'TRANSFER',
  batch_id,
  related_ids: transactions.map((row) => row.id),
})

function warningsOf({ events }: ConflictGroup): string[] {
  const warnings = ['所有后续修改将按时间顺序合并为最后意图，只生成一个全新操作标识；请核对下面的最终预览。']
  if (events.some(({ action, intent }) => action !== 'DELETE' && !intent)) {
    warnings.push('部分旧操作缺少字段级意图，已采用其最后保存的草稿值；请特别核对金额与日期。')
  }
  return warnings
}

function isRealDate(text: string): boolean {
  // Some engines turn 2024-02-30 into 1 March instead of NaN. Writing the time back as ISO text
  // then gives 2024-03-01, which does not match.
  const time = /^\d{4}-\d{2}-\d{2}$/.test(text) ? Date.parse(`${text}T00:00:00Z`) : NaN
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(text)
}
