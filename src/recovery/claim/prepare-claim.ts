import { finishInSlices } from '@/base/slices'
import { getCachedBooks } from '@/link/books/books'
import { loadOfflineClaimState } from '@/link/recovery/load-book-state'
import { readOfflineRecoveryEvidence, readStates } from '@/link/recovery/read-evidence'
import { syncNow } from '@/link/sync/sync-engine'
import { pushEventBatch } from '@/link/sync/sync-requests'
import type { OfflineClaimPlan } from '@/storage/claims/resume-offline-claims'
import { digestOfState } from '@/storage/conflicts/book-state'
import { toPushedEvent } from '@/storage/push-batch'
import { openOwnPackage } from '../package/open-own-package'
import { PLAN_VALID_MS, reportedPlans } from '../reported-plans'
import type { OwnPlan } from '../confirm-plan'
import type { OfflineClaimReport } from './claim-report'
import { nextRound } from './claim-round'
import { judgeRecords } from './judge-records'
import { asIfBooked, newEntryChanges } from './new-entries'
import { claimedHere, otherBooks } from './other-books'
import { packagedBook } from './packaged-book'
import { reportClaim } from './report-claim'

export interface OwnClaim extends OfflineClaimPlan, OwnPlan {
  /** All that the server was asked about. */
  asked: OfflineClaimPlan['original_events']
}

export const preparedClaims = reportedPlans<OfflineClaimReport, OwnClaim>('核验结果已失效，请重新核验并确认')

export const SWITCHED = '账号或账本已切换，请重新核验'

/**
 * Asks the server which changes of a kept package it never received, and works out how they would go on. With
 * `leavesOthers` it is first given the new categories and accounts, and what is still held up then stays in the package.
 */
export async function prepareOfflineClaim(
  packageId: string,
  leavesOthers = false,
): Promise<OfflineClaimReport> {
  const { identity, current, ...opened } = await openOwnPackage(packageId, {
    signedOut: '请先登录原账号，在主界面选择原账本后核验；离线材料仍可查看',
    foreign: '恢复材料属于其他账号，请登录原账号；未查询或改变账本',
    switched: SWITCHED,
  })
  const { userId: user_id, bookId: book_id } = identity
  const changes = opened.data.outbox_events.filter((event) => event.book_id === book_id)
  const round = await nextRound(changes, async () => {
    await current(syncNow())
    return current(readStates(book_id, changes, identity))
  })
  const packed = packagedBook(opened.data, book_id, round.events)
  const askServer = async () => {
    // What waits here goes first, and what others did is here before the two are compared.
    await current(syncNow())
    return current(readOfflineRecoveryEvidence(book_id, packed.events, identity))
  }

  let evidence = await askServer()
  const entries = newEntryChanges(packed.events, evidence)
  if (leavesOthers && entries.length) {
    await current(pushEventBatch(entries.map(toPushedEvent)))
    evidence = await askServer()
  }
  const state = await current(loadOfflineClaimState(book_id))
  const foreseen = leavesOthers ? evidence : asIfBooked(evidence, entries)
  const records = await current(judgeRecords(packed, foreseen, state))
  const { report, claim } = reportClaim({ packed, records, evidence, state, leavesOthers })

  const prepared: OfflineClaimReport = {
    package_id: packageId,
    user_id,
    book_id,
    book_name: evidence.snapshot.book.name || book_id,
    checked_at: new Date().toISOString(),
    ...report,
    later: round.later,
    other_books: otherBooks(opened, book_id, getCachedBooks(), claimedHere(state)),
  }
  if (!report.canResume) return prepared
  return preparedClaims.keep(prepared, {
    package_digest: packageId,
    user_id,
    book_id,
    currency: evidence.snapshot.book.currency!,
    expected_state: await current(finishInSlices(digestOfState(state))),
    ...claim,
    evidence,
    asked: packed.events,
    leaves_others: round.later > 0 || (leavesOthers && report.held.length > 0),
    expires_at: Date.now() + PLAN_VALID_MS,
    identity,
  })
}
