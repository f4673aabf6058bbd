import { canonicalJson } from '@/base/canonical-json'
import { codeOf, Failure } from '@/base/failure'
import { isObject } from '@/base/is-object'
import type { OutboxAction } from '@/ledger/outbox-event'
import { isDeletedRow } from '@/ledger/records'
import { entryTags } from '@/ledger/tags'
import type { TransactionRow } from '@/ledger/types'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import type { LegacyRow } from './legacy-backup'
import { changedRow, type LegacyItem } from './legacy-items'
import { invalid, normalizeLegacyRow, type LegacyMappings } from './normalize-legacy-row'

/** The book into which old data shall go. */
export interface TargetBook {
  snapshot: RecoverySnapshot
  mappings: LegacyMappings
  /** The records of which a change waits here, or about which somebody has to decide. */
  open: Set<string>
  isHere: (id: string) => boolean
}

/** What would become of an item. */
export interface Verdict {
  status: 'READY' | 'EXISTS' | 'REVIEW' | 'REJECTED'
  reason: string
  /** Its account or category has to be chosen. */
  isUnmapped?: boolean
  /** The item as a record of the book, where it can be read as one. */
  row?: TransactionRow
  /** The record that the server has under its id. */
  stored?: TransactionRow
}

/** Only what is beyond doubt is taken in, and nothing that stands is changed. */
export function judgeLegacyItem(item: LegacyItem, id: string | undefined, book: TargetBook): Verdict {
  const known: Pick<Verdict, 'row' | 'stored'> = {}
  try {
    if (!id) throw invalid('缺少有效流水编号，不能猜测关联关系')
    const { action, source } = readIntent(item)
    if (book.open.has(id)) {
      throw new Failure('本机已有待同步或冲突操作，请在同步中心核对，不能跳过原操作覆盖恢复')
    }
    const stored = book.snapshot.transactions.find((row) => row.id === id)
    if (stored && isDeletedRow(stored)) {
      throw new Failure('云端流水已删除；请在回收站明确恢复，不能用备份复活')
    }
    if (isTransfer(source)) throw new Failure('转账/结清需核验批次与双腿，不按普通收支恢复')

    const read = (row: LegacyRow): TransactionRow => ({
      ...normalizeLegacyRow(row, book.snapshot, book.mappings),
      id,
      version: 1,
    })
    const row = read(source)
    Object.assign(known, { row, stored })
    if (item.hasMirror && item.events.length && !isSameRecord(read(item.raw), row)) {
      throw new Failure('离线队列与本机旧镜像有差异，请先核对，不能猜测最终意图')
    }
    return { ...known, ...compareWithServer(action, row, stored, book) }
  } catch (error) {
    if (!(error instanceof Failure)) throw error
    const status = codeOf(error) === 'INVALID' ? 'REJECTED' : 'REVIEW'
    return { ...known, status, reason: error.message, isUnmapped: codeOf(error) === 'UNMAPPED' }
  }
}

/** What was done last, and the record as that left it. */
function readIntent({ raw, events, isDisputed }: LegacyItem): { action: OutboxAction; source: LegacyRow } {
  if (isDisputed) throw new Failure('相同流水编号有多份不同镜像，请先核对原始备份')
  const [event] = events
  if (!event) return { action: isDeletedRow(raw) ? 'DELETE' : 'CREATE', source: raw }

  const { entity_type = event.entity, action } = event
  if (String(entity_type ?? 'transaction').toLowerCase() !== 'transaction') {
    throw new Failure('账户调账与其他业务需先人工对账')
  }
  const deed = String(action).toUpperCase()
  if (deed !== 'CREATE' && deed !== 'UPDATE' && deed !== 'DELETE') throw new Failure('旧队列操作类型不受支持')
  if (events.length > 1) throw new Failure('同一流水有多个旧操作，需先核对执行顺序，不能自动压缩')
  return { action: deed, source: isObject(event.payload) ? { ...raw, ...changedRow(event) } : raw }
}

const isTransfer = ({ type, batch_id, business_kind }: LegacyRow) =>
  type === 'TRANSFER' || Boolean(batch_id) || String(business_kind).startsWith('SETTLEMENT')

function compareWithServer(
  action: OutboxAction,
  row: TransactionRow,
  stored: TransactionRow | undefined,
  { snapshot, isHere }: TargetBook,
): Pick<Verdict, 'status' | 'reason'> {
  if (action === 'DELETE') throw new Failure('旧删除指令需在冲突审核中确认，不自动回放删除')
  if (stored) {
    if (isSameRecord(stored, row)) return { status: 'EXISTS', reason: '云端已有完全一致流水，未创建重复记账' }
    throw new Failure('备份与云端事实有差异，请先人工核对；未覆盖云端金额或备注')
  }
  if (action === 'UPDATE') throw new Failure('旧修改目标不在云端，不能自动当成新增')
  if (!snapshot.missing_ids.includes(row.id)) throw new Failure('云端未明确确认该编号不存在')
  if (!snapshot.capabilities.add) throw invalid('当前账号没有目标账本的新增权限')
  if (isHere(row.id)) throw new Failure('本机已有不同镜像，请先核对后再恢复')
  return { status: 'READY', reason: '云端未存在且引用有效；确认后先保存本机，再按正常队列同步' }
}

const isSameRecord = (one: TransactionRow, other: TransactionRow) => factsOf(one) === factsOf(other)

/** All that a person has said about it. The server adds more. */
const factsOf = (row: TransactionRow) =>
  canonicalJson([
    [row.type, row.amount_minor, row.currency, row.trans_date, entryTags(row)],
    [row.trans_time, row.account_id, row.category_id, row.notes].map((text) => text || null),
    row.images === '[]' ? null : row.images || null,
  ])
