/*
 * Ties together the captures that tell of one payment. A pass reads the posted captures of the
 * days around, their ledger rows and the candidates, matches them, and writes links, evidence and
 * improved records in one transaction over meta, transactions and outbox. Another pass follows
 * only when the last one changed something. The work can start from one capture, from many, or
 * from changed ledger rows, which are led back to their captures by their source_ref.
 */
import { withdrawLink, withoutFormerFields, type LinkedEvidence } from '@/ledger/capture/capture'
import { peersAmong, type AskPeers } from '@/ledger/capture/capture-accounts'
import { isAutoPostedActiveCapture } from '@/ledger/capture/decision'
import {
  captureProvider,
  hasSpecificAccountHint,
  isLinkCandidate,
  normalizeCaptureMerchant,
  sharesCaptureReference,
} from '@/ledger/capture/evidence'
import {
  bookedAccountOf,
  findLinks,
  isLedgerRowUntouched,
  type BookedPayment,
} from '@/ledger/capture/find-links'
import { daysAround } from '@/ledger/capture/same-payment'
import { isDeletedRow } from '@/ledger/records'
import type { AccountRow, TransactionPayload, TransactionRow } from '@/ledger/types'
import { refusalTo } from '@/link/books/change-book'
import { assertSameBook } from '@/link/books/same-book'
import { getCachedAccounts } from '@/link/metadata/entry-metadata'
import { mutateInTransaction } from '@/storage/changes/mutate'
import { mutateWithStore, newEvent } from '@/storage/outbox'
import { captureActiveKeyPrefix, captureCandidateKeyPrefix, captureKey } from '@/storage/store/meta-keys'
import type { RowKey, StoreTransaction } from '@/storage/store/store-transaction'
import { getActiveRow } from '@/storage/views'
import { announceInboxChange, requireLedger, withCaptures } from './capture-store'
import { capturesIn, keyOf, pendingMirrorKey, putListed } from './kept-captures'
import type { AutomationCapture } from './types'

// One payment is often told of several times: by the screen, the payment app, the bank. Once one of these was booked by
// itself, the others are linked to it and make no records of their own.

/** A link may show what other notices belong to. */
const MOST_PASSES = 3

/** Links what tells of the same payment, and parts what turned out not to. Gives the capture as it is kept then. */
export async function reconcileAutomationRelations(
  capture: AutomationCapture,
): Promise<AutomationCapture | undefined> {
  const identity = requireLedger(capture)
  const accounts = getCachedAccounts()
  let kept: AutomationCapture | undefined
  for (let pass = 0; pass < MOST_PASSES; pass++) {
    const latest = kept ?? capture
    // A capture that can't be related from the start ends the loop before anything is read, and
    // the caller gets undefined, not the capture it passed in.
    if (!canBeRelated(latest)) break
    const hasChanged = await mutateWithStore((store) =>
      store.trackedTransaction(['meta', 'transactions', 'outbox'], 'readwrite', async (transaction) => {
        const around = await readAround(transaction, capture)
        // The user may switch books while the reads are awaited, so the identity is compared
        // before the first write and once more after the last.
        assertSameBook(identity)
        const changes = await relate(transaction, around, accounts)
        // Read inside the same transaction, so it already shows what relate has just written.
        kept = await transaction.meta.value(keyOf(capture))
        assertSameBook(identity)
        return changes > 0
      }),
    )
    // A pass without changes would find the same again. If the first and second both change
    // something, the third is the last, whatever it finds.
    if (!hasChanged) break
    announceInboxChange()
  }
  return kept
}

const canBeRelated = (capture: AutomationCapture) =>
  isAutoPostedActiveCapture(capture) || isLinkCandidate(capture)

/** Does the same for many: one look at a day sees all that belongs together on it. */
export async function reconcileDaysOf(captures: AutomationCapture[]) {
  const related = captures.filter(canBeRelated)
  // The key is the joined days, so three captures with the same days leave one entry and cause one
  // run. Which of them stays doesn't matter, as only its days decide what is read.
  const days = new Map(related.map((capture) => [daysAround(capture).join(), capture]))
  for (const capture of days.values()) await reconcileAutomationRelations(capture)
}

/** Looks again at the payments behind the given records, of which some have changed. */
export async function reconcileAutomationTransactionRows(rows: RowKey[]) {
  const identity = requireLedger()
  const { bookId } = identity
  const refs = rows.flatMap(([book, id]) => {
    // A row of another book gives false here, and the empty object then leaves it without a
    // source, so it drops out.
    const { source_type, source_ref } = (book === bookId && getActiveRow(id)) || {}
    return source_type === 'AUTOMATION_NOTIFICATION' && source_ref ? [source_ref] : []
  })
  if (!refs.length) return
  const captures = await withCaptures(identity, 'readonly', (meta) =>
    Promise.all([...new Set(refs)].map((ref) => meta.value(captureKey(bookId, ref)))),
  )
  await reconcileDaysOf(captures.filter((capture) => capture !== undefined))
}

/**
 * An entry of booked without a row is a payment whose record is deleted or can't be found.
 */
interface Around {
  booked: BookedPayment[]
  candidates: AutomationCapture[]
}

/** What was captured on the day of a payment, and next to midnight on two. */
async function readAround(transaction: StoreTransaction, capture: AutomationCapture): Promise<Around> {
  const { book_id } = capture
  const days = daysAround(capture)
  const read = (family: typeof captureActiveKeyPrefix) =>
    capturesIn(
      transaction.meta,
      days.map((day) => family(book_id, day)),
    )
  const posted = (await read(captureActiveKeyPrefix)).filter(isAutoPostedActiveCapture)
  // Without a posted payment there is nothing to link to, so the candidates are not even read.
  if (!posted.length) return { booked: [], candidates: [] }
  const [rows, others] = await Promise.all([
    Promise.all(
      posted.map(({ transaction_id }) => transaction.get('transactions', [book_id, transaction_id!])),
    ),
    read(captureCandidateKeyPrefix),
  ])
  // Promise.all keeps the order of posted, so the row at an index belongs to the payment at that
  // index.
  const booked = posted.map((payment, index) => {
    const row = rows[index]
    return { capture: payment, row: row && !isDeletedRow(row) ? row : undefined }
  })
  return { booked, candidates: others.filter(isLinkCandidate) }
}

/** Gives the number of links made and withdrawn. */
async function relate(
  transaction: StoreTransaction,
  { booked, candidates }: Around,
  accounts: AccountRow[],
): Promise<number> {
  const { meta } = transaction
  const askPeers = peersAmong(candidates, accounts)
  const links = findLinks(candidates, booked, askPeers)

  // A link is withdrawn when its payment still has a record but the matching now gives another
  // payment or none. If the record is gone, or the payment is not among those read, the link
  // stays. The filter for joining sees the states as they were read, so a candidate parted here
  // can join another payment in the next pass at the earliest.
  const parting = candidates.filter((candidate) => {
    const former = booked.find(({ capture }) => keyOf(capture) === candidate.linked_active_capture_key)
    return candidate.state === 'LINKED' && former?.row && former !== links.get(candidate)
  })
  for (const candidate of parting) putListed(meta, withdrawLink(candidate))

  const joining = candidates.filter(
    (candidate) =>
      candidate.state === 'PENDING' && links.has(candidate) && !candidate.linkage_review_required,
  )
  for (const candidate of joining) {
    meta.set(keyOf(candidate), linkedTo(links.get(candidate)!.capture, candidate))
    // The candidate no longer waits for the user, so its pending entry has to go together with the
    // change of state.
    meta.delete(pendingMirrorKey(candidate))
  }
  // Notices are gathered by payment, so that each payment is written once with all of them. The
  // comparison is by identity: links must hold the very entries of booked.
  for (const payment of booked) {
    const notices = joining.filter((candidate) => links.get(candidate) === payment)
    if (notices.length) await addNotices(transaction, payment, notices, askPeers)
  }
  return parting.length + joining.length
}

const linkedTo = (target: AutomationCapture, candidate: AutomationCapture): AutomationCapture => ({
  ...withoutFormerFields(candidate),
  state: 'LINKED',
  requires_review: false,
  review_reason: '',
  linkage_version: 1,
  linked_transaction_id: target.transaction_id,
  linked_active_capture_key: keyOf(target),
  linked_source_ref: target.source.ref,
  linked_at: Date.now(),
  linked_basis: 'unique_account_time',
})

/** Notes on a booked payment who else has told of it, and improves its record by what they know better. */
async function addNotices(
  transaction: StoreTransaction,
  { capture, row }: BookedPayment,
  notices: AutomationCapture[],
  askPeers: AskPeers,
) {
  const added = notices.map((notice) => evidenceOf(notice, capture))
  // Evidence from the same capture is replaced, not doubled: known a and b with added b and c give
  // a, the new b, and c.
  const known = (capture.linked_evidence ?? []).filter(
    ({ capture_key }) => !added.some((one) => one.capture_key === capture_key),
  )
  const told = { ...capture, linked_evidence: [...known, ...added] }
  // A book that may not be edited still gets the evidence on its capture; only the record stays as
  // it is.
  const mayEdit = !refusalTo('edit', capture.book_id)
  const patch = row && mayEdit && improvementOf(capture, row, notices, askPeers)
  if (!patch) return transaction.meta.set(keyOf(capture), told)

  const { id, book_id, type, version = 1 } = row
  // The capture notes the version that the record is to have after the update: 4 becomes 5, and a
  // record without a version counts as 1 and becomes 2.
  transaction.meta.set(keyOf(capture), {
    ...told,
    resolved_row_version: version + 1,
    resolved_merchant: patch.notes ?? told.resolved_merchant,
    resolved_account_id: patch.account_id ?? told.resolved_account_id,
    merchant_enriched_at: Date.now(),
  })
  // Runs in the transaction that wrote the capture, so both belong to one change. The id, book and
  // type stand after the patch, so it can't replace them.
  await mutateInTransaction(transaction, newEvent('UPDATE', { ...patch, id, book_id, type }))
}

const evidenceOf = (notice: AutomationCapture, target: AutomationCapture): LinkedEvidence => ({
  capture_key: keyOf(notice),
  payment_channel: notice.payment_channel,
  provider: captureProvider(notice),
  verified_reference: sharesCaptureReference(notice, target, true),
  operation_reference: notice.operation_reference,
  payment_reference: notice.payment_reference,
})

/** A merchant for a record that names none, and an account for one whose account was guessed. */
function improvementOf(
  capture: AutomationCapture,
  row: TransactionRow,
  notices: AutomationCapture[],
  askPeers: AskPeers,
): Partial<TransactionPayload> | undefined {
  // Once the record no longer counts as untouched, nothing in it is replaced.
  if (!isLedgerRowUntouched(capture, row, bookedAccountOf(capture, askPeers))) return undefined
  const named = normalizeCaptureMerchant(capture) ? undefined : notices.find(normalizeCaptureMerchant)
  const isSure = askPeers(capture).account || hasSpecificAccountHint(capture)
  // Only the first account that the notices yield counts. If it is the one the record already has,
  // later notices are not asked for another.
  const account = isSure ? undefined : notices.map((notice) => askPeers(notice).account).find(Boolean)
  const isBetter = account && account.id !== row.account_id
  if (!named && !isBetter) return undefined
  return {
    ...(named && { notes: named.merchant }),
    ...(isBetter && { account_id: account.id, account_name: account.name }),
  }
}
