import type { EntryChange, OutboxEvent } from '@/ledger/outbox-event'
import { entryAmountText } from '@/ledger/money-text'
import { isDeletedRow } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'

/** What a stored record is called where it stands in a list. */
export interface RecordFace {
  title: string
  /** What sets it apart from the others in its list. */
  mark?: string
  facts: string[]
  /** What money it is about. */
  entry?: TransactionRow
}

export const DEEDS = { CREATE: '新增', UPDATE: '修改', DELETE: '删除' }
const KINDS = { transaction: '流水', category: '分类', account: '账户', account_adjust: '余额校正' }

export function entryFace(entry: TransactionRow): RecordFace {
  const { type, notes, category_name, account_name, trans_date } = entry
  const kind = type === 'TRANSFER' ? '账户转账' : category_name
  const title = notes || (type === 'TRANSFER' && account_name) || kind || '收支流水'
  const facts = [trans_date, kind, isDeletedRow(entry) && '已删除']
  return { title, mark: legName(entry), facts: withoutGaps(facts), entry }
}

/** The two records of a transfer differ in little else. */
function legName({ business_kind }: TransactionRow): string | undefined {
  if (business_kind?.endsWith('_OUT')) return '转出'
  return business_kind?.endsWith('_IN') ? '转入' : undefined
}

/** A change on its way to the server. */
export function changeFace({ action, entity_type, payload }: OutboxEvent): RecordFace {
  const deed = DEEDS[action] ?? action
  if (entity_type === 'transaction') {
    const { title, facts, entry } = entryFace(payload as TransactionRow)
    return { title, facts: [deed, ...facts.slice(0, 1)], entry }
  }
  const { data, base, orders } = payload as Partial<EntryChange>
  const kind = KINDS[entity_type] ?? entity_type
  const title = orders ? `${kind}排序` : String(data?.name || base?.name || kind)
  return { title, facts: [deed, kind] }
}

const SIGNS = { INCOME: '+', EXPENSE: '-', TRANSFER: '' }

export const signedAmount = (entry: TransactionRow) => (SIGNS[entry.type] ?? '') + entryAmountText(entry)

const withoutGaps = (facts: unknown[]) => facts.filter((fact): fact is string => Boolean(fact))
