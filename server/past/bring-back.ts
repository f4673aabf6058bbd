import { formatMinorUnits } from '@/ledger/money'
import { deedOf, isTransferLeg } from '@/ledger/transfer-legs'
import type { Creator, MetadataKind, TransactionRow } from '@/ledger/types'
import { SettledDebt } from '@/protocol/events'
import { HeldCreator, type HeldEntries, type HeldRecords } from '@/protocol/past'
import { awaitPerson } from '../books/awaited'
import { listMembers } from '../books/members'
import { capabilitiesOf } from '../books/rights'
import type { Database } from '../database/database'
import { addPresets } from '../books/new-book'
import { openJournal } from '../journal/journal'
import { inPortions } from '../records/portions'
import { isLike } from '../requests/descriptions'
import type { Membership } from '../requests/membership'
import { noteSettlement } from '../settlement/settle'
import { bookNewEntry, lastPlace } from '../sync/book-metadata'
import { wasDeletedEarly } from '../sync/early-deletions'
import { bringBackAccount, checkRecord, recordFields } from '../sync/record-rules'

const isCreator = isLike(HeldCreator)
const isSettledDebt = isLike(SettledDebt)

/** How a record says that it has no longer what an older version had. */
const NOTHING = {
  account_id: null,
  category_id: null,
  notes: null,
  trans_time: null,
  raw_notes: null,
  tag: null,
  tags: [],
  images: null,
}

/** Takes the categories and accounts that the book never had. Of the others only the balances come back. */
export async function bringBackEntries(database: Database, book: Membership, held: HeldEntries) {
  const journal = openJournal(database, book)
  async function take(kind: MetadataKind) {
    let place = lastPlace(journal, kind)
    await inPortions({ database, book, right: 'add' }, held[kind], ({ id, data }) => {
      if (!journal.lastChange(kind, id)) bookNewEntry(journal, book, kind, id, data, ++place)
    })
    // The whole book was lost, and the device had not yet read its lists.
    if (!journal.listLive(kind).length) database.transaction(() => addPresets(journal, kind, book))
  }
  await take('category')
  await take('account')
  if (!capabilitiesOf(book).edit) return

  await bringBackBalances(database, book, held)
  const members = new Set(listMembers(database, book.id).map(({ user_id }) => user_id))
  for (const person of held.people ?? []) {
    if (!members.has(person.creator_id)) awaitPerson(database, book.id, person as Creator)
  }
}

/**
 * Sets accounts to the opening balances that they had in the lost past, unless somebody has counted them again since. Whichever
 * device comes first, the one that had seen most of that past is right.
 */
async function bringBackBalances(database: Database, book: Membership, { account, seen_seq }: HeldEntries) {
  const { id: book_id, currency } = book
  const sawMost =
    'UPDATE books SET held_seq = @seen_seq WHERE id = @book_id AND held_seq <= @seen_seq RETURNING 1'
  if (!seen_seq || !account.length || !database.get(sawMost, { book_id, seen_seq })) return
  const counted = database.all<{ id: string }>(
    `SELECT payload ->> 'account_id' AS id FROM changes
     WHERE book_id = ? AND entity_type = 'account_adjust' AND action = 'CREATE' AND seq > ?`,
    book_id,
    seen_seq,
  )
  const countedSince = new Set(counted.map(({ id }) => id))

  const journal = openJournal(database, book)
  await inPortions({ database, book, right: 'edit' }, account, ({ id, data }) => {
    const present = journal.findLive('account', id)
    const minor = data?.initial_balance_minor
    if (!present || countedSince.has(id) || !isMinor(minor)) return
    if (minor === (present.initial_balance_minor ?? 0)) return
    const initial_balance = formatMinorUnits(minor, currency)
    journal.write('account', 'UPDATE', { ...present, initial_balance, initial_balance_minor: minor })
  })
}

const isMinor = (value: unknown): value is number => Number.isSafeInteger(value)

/** The ids of those records that the book never had, or has in a lower version. */
export function listWanted(
  database: Database,
  { id }: Membership,
  records: HeldRecords['records'],
): string[] {
  const present = database.all<{ id: string; version: number }>(
    `SELECT entity_id AS id, payload ->> 'version' AS version FROM changes
     WHERE book_id = ? AND entity_type = 'transaction' AND replaced_by IS NULL
       AND entity_id IN (SELECT value FROM json_each(?))`,
    id,
    JSON.stringify(records.map((record) => record.id)),
  )
  const versions = new Map(present.map((record) => [record.id, record.version]))
  return records.flatMap((record) => (record.version > (versions.get(record.id) ?? 0) ? record.id : []))
}

/**
 * Takes such records as they come, each with its version and its source. Only of a record that the server has lost does a
 * device say who made it, and which debt it settled.
 */
export async function bringBackRecords(
  database: Database,
  book: Membership,
  records: HeldRecords['records'],
) {
  const journal = openJournal(database, book)
  const mayEdit = capabilitiesOf(book).edit
  const members = new Set(listMembers(database, book.id).map(({ user_id }) => user_id))

  await inPortions({ database, book, right: 'add' }, deedsAmong(records as TransactionRow[]), (deed) =>
    deed.forEach(take),
  )

  function take(held: TransactionRow) {
    const former = journal.find('transaction', held.id)
    if (former && former.row.version! >= held.version!) return
    // Whoever may only add brings back what they have added.
    if (!mayEdit && (former || (held.creator_id ?? book.user_id) !== book.user_id)) return
    const fields = { ...nothingOf(former?.row), ...recordFields(held), book_id: book.id }
    const record = checkRecord(fields, book.currency)
    if (isTransferLeg(record) && hasTwoOthers(database, record)) return
    const author = !former && knows(held) ? held.creator_id : undefined
    const settlement = former ? former.row.settlement : readSettlement(held)
    if (settlement) record.settlement = settlement

    const isLive = former && former.action !== 'DELETE'
    // A line of a file stands in the book once, as it was imported last.
    const other =
      !isLive && record.source_type === 'CSV_IMPORT' ? journal.findImported(record.source_ref!) : undefined
    const isReplaced = other && (!mayEdit || record.created_at! < other.created_at!)
    // One device may have brought an older version of it before.
    if (isReplaced || (!isLive && wasDeletedEarly(database, book.id, held.id))) {
      remove(record, author)
    } else {
      if (other) remove(other)
      knowAccount(record)
      bringBackAccount(journal, record.account_id)
      journal.write('transaction', isLive ? 'UPDATE' : 'CREATE', record, author)
    }
    if (!former) noteSettlement(database, record)
  }

  function remove(record: TransactionRow, author?: string) {
    journal.write('transaction', 'DELETE', { ...record, version: record.version! + 1, is_deleted: 1 }, author)
  }

  /** Whoever has joined since the backup may come again. */
  function knows(person: Creator): boolean {
    return isCreator(person) && (members.has(person.creator_id) || awaitPerson(database, book.id, person))
  }

  function readSettlement({ settlement }: TransactionRow) {
    if (!isSettledDebt(settlement) || settlement.from_user_id === settlement.to_user_id) return undefined
    const sharers = [...new Set(settlement.sharers)]
    const people = [settlement.from_user_id, settlement.to_user_id, ...sharers]
    return people.every((creator_id) => knows({ creator_id })) ? { ...settlement, sharers } : undefined
  }

  /** Its device may have heard that the account is deleted, and not yet that the record was. */
  function knowAccount({ account_id: id, account_name }: TransactionRow) {
    if (!id || journal.find('account', id) || isInAnyBook(database, id)) return
    bookNewEntry(journal, book, 'account', id, { name: account_name || '账户' })
  }
}

/**
 * A transfer has two records, which change together: with thousands of them each change would hold up everybody. Left to
 * itself, the database would walk through all records of the book.
 */
const hasTwoOthers = (database: Database, { id, book_id, batch_id }: TransactionRow) =>
  database.all(
    `SELECT DISTINCT entity_id FROM changes INDEXED BY changes_of_batch
     WHERE book_id = ? AND entity_type = 'transaction' AND batch_id = ? AND entity_id <> ? LIMIT 2`,
    book_id!,
    batch_id!,
    id,
  ).length === 2

/** An account of another book stays there. */
const isInAnyBook = (database: Database, accountId: string) =>
  database.get(
    `SELECT 1 FROM books JOIN changes ON book_id = books.id AND entity_type = 'account' AND entity_id = ?`,
    accountId,
  ) !== undefined

/** Devices lay a record over the version that they hold: what it leaves out would stay there. */
const nothingOf = (former: object = {}) =>
  Object.fromEntries(Object.entries(NOTHING).filter(([field]) => field in former))

/** The two legs of a transfer come back together. */
function deedsAmong(records: TransactionRow[]): Iterable<TransactionRow[]> {
  const deeds = new Map<string, TransactionRow[]>()
  for (const record of records) {
    deeds.set(deedOf(record), [...(deeds.get(deedOf(record)) ?? []), record])
  }
  return deeds.values()
}
