import { Failure } from '@/base/failure'
import type { OutboxAction } from '@/ledger/outbox-event'
import type { AccountRow, CategoryRow, TransactionRow } from '@/ledger/types'
import { eventEntityIds } from '@/storage/changes/outbox-order'
import type { WorkspaceOriginal } from './originals'
import type { WorkspaceHandle } from './workspace'

/** A change that somebody makes in a workspace. */
export interface WorkspaceCommand {
  action: OutboxAction
  book_id: string
  row_id: string
  /** Of the record as the person saw it. */
  expected_version?: number
  fields?: WorkspaceFields
  /** A repeat has the same. The change goes to the server under it. */
  operation_id: string
}

/** What a person can write into a record. */
export type WorkspaceFields = Required<Pick<TransactionRow, (typeof FIELDS)[number]>>

export interface BookEntries {
  accounts: AccountRow[]
  categories: CategoryRow[]
}

const FIELDS = [
  'type',
  'amount',
  'trans_date',
  'trans_time',
  'notes',
  'account_id',
  'category_id',
] as const satisfies (keyof TransactionRow)[]

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i
const LONGEST_NOTES = 2000

/**
 * Refuses what the package itself speaks against. `concerned` are its records that would change. Gives the currency of the
 * book.
 */
export function checkCommand(
  { books, opened: { data } }: WorkspaceHandle,
  { action, book_id, row_id, operation_id, fields }: WorkspaceCommand,
  concerned: WorkspaceOriginal[],
): string {
  const original = concerned.find(({ row }) => row.id === row_id)
  const currency = books.find(({ id }) => id === book_id)?.currency
  if (!currency || !UUID.test(operation_id) || !(original || UUID.test(row_id))) {
    throw new Failure('请选择币种明确的原账本，操作标识或类型无效')
  }
  const isPacked =
    data.transactions.some(({ id }) => id === row_id) ||
    data.outbox_events.some((event) => eventEntityIds(event).includes(row_id))
  const isEditable = action !== 'CREATE' && original?.reason === ''
  const isRepeated = data.outbox_events.some(({ sync_id }) => sync_id === operation_id)
  if (isRepeated || (isPacked && !isEditable)) {
    throw new Failure(original?.reason || '原材料中的此账目只读，不能覆盖原行或复用原编号')
  }
  if (concerned.some(({ reason }) => reason)) throw new Failure('关联流水尚需核对')
  if (action !== 'DELETE') checkFields(fields, original?.row.type === 'TRANSFER')
  return currency
}

function checkFields(fields: WorkspaceFields | undefined, isTransfer: boolean) {
  const isPlain =
    fields &&
    Object.keys(fields).every((name) => (FIELDS as string[]).includes(name)) &&
    (fields.type === 'TRANSFER') === isTransfer &&
    (fields.notes ?? '').length <= LONGEST_NOTES
  if (!isPlain) throw new Failure('请填写普通收支及不超过 2000 字的备注')
  if (!fields.trans_time) throw new Failure('请填写有效时间')
}

/** The account and the category have to be the book's own, unless the record had them already. */
export function checkEntries(
  { type, account_id, category_id }: WorkspaceFields,
  row: TransactionRow | undefined,
  { accounts, categories }: BookEntries,
) {
  if (row?.type === 'TRANSFER') {
    if (category_id || account_id !== (row.account_id ?? null)) {
      throw new Failure('转账或结清须保持原账户与业务方向')
    }
    return
  }
  const hasAccount = account_id === row?.account_id || accounts.some(({ id }) => id === account_id)
  const hasCategory =
    (category_id === row?.category_id && type === row?.type) ||
    categories.some((category) => category.id === category_id && category.type === type)
  if ((account_id && !hasAccount) || (category_id && !hasCategory)) {
    throw new Failure('账户或分类不属于此账本；原有缺失资料仅可保持原关联')
  }
  if ((row?.account_id && !account_id) || (row?.category_id && !category_id)) {
    throw new Failure('已关联的账户或分类暂不支持清空，可选择其他资料')
  }
}
