/*
 * Recovers the legs as they stood before a booked change from the history in the server's result.
 * The history counts only if its versions and sequence numbers fit the change, and replaying the
 * change over the former legs gives the later ones.
 */
import { Failure } from '@/base/failure'
import type { TransactionRow } from '@/ledger/types'
import type { MutationResult, TransferLeg } from '@/protocol/push'
import { eventEntityIds, type RecordEvent } from '../../changes/outbox-order'
import { areAsLeft, asDeviceHasIt } from './server-copy'
import { isCount } from './resumable-create'
import { assertTransferLegs, replayTransferLegs } from './transfer-legs'

/** The legs before a change that the server has booked, as the device had them, by what the server remembers of it. */
export function legsBeforeChange(
  event: RecordEvent,
  result: MutationResult | undefined,
  latestSeq: number,
  bookId: string,
  currency: string,
): TransactionRow[] {
  const { schema, before = [], after = [] } = result?.transfer_history ?? {}
  const ids = eventEntityIds(event)
  // A missing result or history leaves the schema undefined and ends here too.
  if (schema !== 1 || before.length !== ids.length || after.length !== ids.length) {
    throw new Failure('云端缺少原修改前后的完整双腿历史证据，请保留材料核对')
  }
  const version = event.payload.version!
  const isOf = (expected: number) => (leg: TransferLeg) =>
    isCount(leg.seq, 1) && leg.seq <= latestSeq && leg.row.version === expected && ids.includes(leg.row.id)
  // A change made on version 3 needs both sides: legs at 3 before it and at 4 after it.
  if (!before.every(isOf(version)) || !after.every(isOf(version + 1))) {
    throw new Failure('转账历史证据的流水、版本或观察序号不完整')
  }
  // Former legs at 10 and 11 with later ones at 12 and 13 pass; 10 and 12 with 12 and 13 do not.
  if (Math.max(...before.map(({ seq }) => seq)) >= Math.min(...after.map(({ seq }) => seq))) {
    throw new Failure('转账历史证据顺序矛盾')
  }
  const [former, changed] = [before, after].map((legs) => legs.map(({ row }) => row)) as [
    TransactionRow[],
    TransactionRow[],
  ]
  for (const legs of [former, changed]) assertTransferLegs(legs, bookId, currency)
  const legs = former.map((leg) => asDeviceHasIt(leg, event.payload))
  if (!areAsLeft(changed, replayTransferLegs([event], legs))) {
    throw new Failure('原修改与云端历史双腿结果不匹配')
  }
  return legs
}
