/*
 * Measures writing and reading a recovery package and naming the state of a book, each beside
 * plain JSON work with a SHA-256 digest. Ledger and book are read from the session's store, which
 * must be ready first. The comparisons reuse a copy read once, while the longest tasks include the
 * reading.
 */
import { parseRecoveryPackage } from '@/recovery/package/parse-package'
import { createRecoveryPackage } from '@/recovery/package/write-package'
import { storedUserId } from '@/platform/app-storage'
import { finishInSlices } from '@/base/slices'
import { getActiveBookId } from '@/storage/active-book'
import { digestOfState, offlineClaimState } from '@/storage/conflicts/book-state'
import { ensureRepositoryReady, withSessionStore } from '@/storage/session'
import { recoverySnapshot, type StoredRecords } from '@/storage/store/stored-records'
import { compare, longestTask } from './measure'

/** A package of the ledger on this device, beside nothing but its JSON and the digest of that. */
export async function packLedger(rounds: number) {
  await ensureRepositoryReady()
  const task = await longestTask(async () => write(await readLedger()))
  const ledger = await readLedger()
  const writing = await compare(
    rounds,
    () => write(ledger),
    () => digestBare(JSON.stringify(ledger)),
  )
  // Made once outside the timing, so that reading doesn't pay for writing.
  const text = await packageText()
  // The plain side parses the text, turns it back into JSON and digests that.
  const reading = await compare(
    rounds,
    () => parseRecoveryPackage(text),
    () => digestBare(JSON.stringify(JSON.parse(text))),
  )
  return { writing, longestTask: task, reading }
}

/**
 * The package is a blob-like value, so two awaits are needed: one for the package and one for its
 * text.
 */
export const packageText = async () => (await write(await readLedger())).text.text()

/** Before a repair it has to be known whether anything has changed in the book since it was shown. */
export async function nameBook(rounds: number) {
  await ensureRepositoryReady()
  const task = await longestTask(async () => finishInSlices(digestOfState(await readBook())))
  const book = await readBook()
  const naming = await compare(
    rounds,
    () => finishInSlices(digestOfState(book)),
    () => digestBare(JSON.stringify(book)),
  )
  return { naming, longestTask: task }
}

const readBook = () => withSessionStore((store) => offlineClaimState(store, getActiveBookId()))

const readLedger = () => withSessionStore(recoverySnapshot)

/**
 * Without encryption and with a guard that does nothing, the time is that of building the package
 * alone.
 */
const write = (ledger: StoredRecords) =>
  createRecoveryPackage(storedUserId(), ledger, [], { encrypted: false, guard: () => {} })

const digestBare = (text: string) => crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
