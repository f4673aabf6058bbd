/*
 * Builds the Chinese line that tells which accounts a transfer or settlement touches, from the
 * packaged events first and from the record chains where those name none.
 */
import type { TransactionPayload } from '@/ledger/types'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import type { ChainVerdict } from '@/storage/claims/chains/resume-chain'

/** Names the accounts of a transfer or a settlement; nothing for other records. */
export function describeTransfer(
  { events, chains }: ChainVerdict,
  { accounts }: RecoverySnapshot,
): string | undefined {
  const payloads = events.map(({ payload }) => payload as TransactionPayload)
  const { type, batch_id, business_kind, account_id } = payloads[0]!
  if (type !== 'TRANSFER') return undefined

  const named = (id?: string | null) => `${accounts.find((row) => row.id === id)?.name ?? '账户'}（${id}）`
  // Without a batch_id there is one leg only, so one account is named, or none for a settlement.
  if (!batch_id) {
    const account = business_kind === 'SETTLEMENT' ? '无现金账户' : named(account_id)
    return `单边结清：${account}；保留原业务方向`
  }
  const made = payloads.find(({ transfer }) => transfer)
  // An update or delete may carry no transfer part; then the side is found by a business_kind
  // ending in OUT or IN.
  const legs = [...chains.values()].flatMap(({ row, base }) => row ?? base ?? [])
  const accountOf = (direction: 'OUT' | 'IN') =>
    legs.find((leg) => leg.business_kind?.endsWith(direction))?.account_id
  const from = named(made?.account_id ?? accountOf('OUT'))
  const to = named(made?.transfer?.account_id ?? accountOf('IN'))
  return `转出：${from} → 转入：${to}；两条流水一起恢复`
}
