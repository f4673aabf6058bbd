import { Failure } from '@/base/failure'
import { formatMinorUnits, parseBalanceMinor } from '@/ledger/money'
import type { AdjustmentLog } from '@/protocol/adjustment-logs'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity } from '@/storage/identity'
import { listLocalAdjustmentLogs } from '@/storage/views'
import { changeBook } from '../books/change-book'
import { assertSameBook } from '../books/same-book'
import { ask } from '../requests/ask'
import { ensureFinancialProjection, getFinancialProjection } from '../figures/financial-projection'
import { readViewCache, writeViewCache } from '../copies/view-cache'

interface KnownLog extends AdjustmentLog {
  /** How far a correction made on this device has come. */
  state?: string
  local_receipt?: boolean
}

/**
 * Sets an account to the balance that the person counted. `expectedMinor` is the balance that they saw, as the
 * projection writes it: if it has moved since, they are asked to look again.
 */
export async function adjustAccountBalance(
  accountId: string,
  newBalance: string | number,
  remark = '',
  expectedMinor?: string,
) {
  const identity = captureIdentity()
  await ensureFinancialProjection()
  assertSameBook(identity)

  const { value, reason } = getFinancialProjection()
  const account = value?.accounts.find(({ id }) => id === accountId)
  if (!value || !account) throw new Failure(reason || '账户不存在，请重新读取')
  const { current_balance_minor } = account
  if (expectedMinor !== undefined && expectedMinor !== current_balance_minor) {
    throw new Failure('余额已变化，请关闭调账窗口并重新核对')
  }

  const { currency } = value
  const balance = parseBalanceMinor(newBalance, currency)
  const difference = BigInt(balance) - BigInt(current_balance_minor)
  const opening = BigInt(account.initial_balance_minor ?? 0) + difference
  if (![difference, opening].every(isSafe)) throw new Failure('调账差额超出安全范围')

  const new_balance = formatMinorUnits(balance, currency)
  const { sync_id } = await changeBook(
    'CREATE',
    {
      account_id: accountId,
      book_id: identity.bookId,
      adjustment_schema: 1,
      currency,
      new_balance,
      new_balance_minor: balance,
      expected_balance_minor: Number(current_balance_minor),
      expected_initial_minor: account.initial_balance_minor as number,
      result_initial_minor: Number(opening),
      remark: remark.trim(),
    },
    'account_adjust',
  )
  return { local: true, sync_id, current_balance: Number(new_balance) }
}

/** The corrections known on this device, newest first. */
export function getAdjustmentLogs(accountId: string): KnownLog[] {
  const known = readViewCache<KnownLog[]>(logsView(accountId), Array.isArray) ?? []
  const logs = new Map([...known, ...listLocalAdjustmentLogs(accountId)].map((log) => [log.id, log]))
  return [...logs.values()].sort((a, b) => (a.created_at < b.created_at ? 1 : -1))
}

export async function fetchAdjustmentLogs(account: string) {
  const sent = { book_id: getActiveBookId(), account }
  const reply = await ask('GET /api/accounts/:account/adjustment-logs', sent, '获取调账留底记录失败')
  if (Array.isArray(reply.items)) writeViewCache(logsView(account), reply.items)
  return { ...reply, items: getAdjustmentLogs(account) }
}

export const deleteAdjustmentLog = (account: string, log: string) =>
  ask(
    'DELETE /api/accounts/:account/adjustment-logs/:log',
    { book_id: getActiveBookId(), account, log },
    '删除调账记录失败',
  )

const logsView = (accountId: string) => `adjustment-logs:${accountId}`
const isSafe = (minor: bigint) => Number.isSafeInteger(Number(minor))
