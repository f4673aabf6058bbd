import type { CheckpointAccount } from '@/ledger/checkpoint'
import { Failure } from '@/base/failure'
import { isObject } from '@/base/is-object'
import type { CheckpointRow, FinancialCheckpointPage } from '@/protocol/downloads'

const LONGEST_PAGE = 500
const VALIDATOR = /^"fm1-[0-9a-f]{64}"$/
const ENTRY_TYPES: unknown[] = ['EXPENSE', 'INCOME', 'TRANSFER']

/** Refuses a page that balances could not be worked out from. */
export function checkCheckpointPage(page: FinancialCheckpointPage, isFirst: boolean) {
  const { book_id, snapshot_id, seq, total, rows, has_more, next_cursor, checkpoint_validator } = page
  const isWhole =
    book_id &&
    snapshot_id &&
    isCount(seq) &&
    isCount(total) &&
    Array.isArray(rows) &&
    rows.length <= LONGEST_PAGE &&
    Boolean(has_more) === Boolean(next_cursor) &&
    (rows.length > 0 || !has_more)
  if (!isWhole) throw new Failure('财务基线页面无效')
  if (!isValidator(checkpoint_validator ?? null)) throw new Failure('财务基线版本标记无效')
  for (const row of rows) {
    if (page.budget_schema === 1 && !hasBudgetFacts(row)) {
      throw new Failure('预算流水事实不完整，保留原基线')
    }
    if (!isFact(row, page)) throw new Failure('财务事实不完整，保留原基线')
  }
  if (isFirst && !areAccounts(page.accounts, book_id)) throw new Failure('账户基线无效')
}

const isCount = (value: unknown) => Number.isSafeInteger(value) && Number(value) >= 0

const isValidator = (value: unknown) => value === null || (typeof value === 'string' && VALIDATOR.test(value))

const hasBudgetFacts = (row: CheckpointRow) =>
  Object.hasOwn(row, 'category_id') && [0, 1, null].includes(row.is_initial as number | null)

function isFact(row: CheckpointRow, { book_id, currency }: FinancialCheckpointPage): boolean {
  const effects: unknown = row.posting_effects
  return (
    Boolean(row.id) &&
    row.book_id === book_id &&
    row.currency === currency &&
    isCount(row.amount_minor) &&
    row.amount_minor > 0 &&
    ENTRY_TYPES.includes(row.type) &&
    /^\d{4}-\d\d-\d\d$/.test(row.trans_date) &&
    isCount(row.version) &&
    row.version >= 1 &&
    isObject(effects) &&
    Object.values(effects).every((effect) => typeof effect === 'string' && /^-?\d+$/.test(effect))
  )
}

function areAccounts(accounts: CheckpointAccount[] | undefined, bookId: string): boolean {
  return (
    Array.isArray(accounts) &&
    accounts.every(
      ({ id, book_id, initial_balance_minor }) =>
        id && book_id === bookId && Number.isSafeInteger(initial_balance_minor),
    ) &&
    new Set(accounts.map(({ id }) => id)).size === accounts.length
  )
}
