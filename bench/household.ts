/*
 * Builds server databases for the benchmarks: an owner, a default book and a given number of
 * generated records reaching back ten years from a day. openTenYears hands the database back open,
 * and its caller has to close it. keepTenYears adds a second user with an empty book and logins
 * for both, then closes the database itself.
 */
import { randomUUID } from 'node:crypto'
import { addDays } from '@/ledger/dates'
import type { TransactionRow } from '@/ledger/types'
import { findMembership } from '../server/books/books'
import type { Membership } from '../server/requests/membership'
import { openJournal } from '../server/journal/journal'
import { createBook } from '../server/books/new-book'
import { openDatabase, type Database } from '../server/database/database'
import { openLogin } from '../server/people/logins'
import { hashPassword } from '../server/people/passwords'
import { addUser } from '../server/people/users'

const NOTES = ['豆浆油条', '地铁', '和爸妈吃火锅', '超市', '水电燃气', '给小禾的礼物', '咖啡', '打车回家']

/** Someone's book of ten years until a day, in a database of its own. */
export function openTenYears(folder: string, count: number, today: string, password = '') {
  const database = openDatabase(folder)
  // The password is passed on as it comes; keepTenYears hands in a hash, so hashing is the
  // caller's task.
  const owner = addUser(database, { phone: '13800000000', password })
  const id = createBook(database, owner.id, { name: '十年', currency: 'CNY', isDefault: true })
  // The journal needs the membership, not just the id that createBook returns.
  const book = findMembership(database, owner.id, id)!
  fill(database, book, count, today)
  return { database, book }
}

/** The same for a server that is started on it later, with the logins of the owner and of somebody else. */
export async function keepTenYears(folder: string, count: number, today: string, password: string) {
  // The hash is awaited before the database is opened, as arguments are evaluated first.
  const { database, book } = openTenYears(folder, count, today, await hashPassword(password))
  const other = addUser(database, { phone: '13900000000', password: '' })
  createBook(database, other.id, { name: '日常', currency: 'CNY', isDefault: true })
  // The order of the ids decides which login is whose: owner first, then neighbour. Both must be
  // made while the database is still open.
  const [owner, neighbour] = [book.user_id, other.id].map((id) => openLogin(database, id))
  database.close()
  return { bookId: book.id, owner, neighbour }
}

function fill(database: Database, book: Membership, count: number, today: string) {
  const journal = openJournal(database, book)
  // Categories and accounts are those the new book already has. With an empty list the remainder
  // below would be NaN, and reading the id would throw.
  const categories = journal.listLive('category')
  const accounts = journal.listLive('account')
  // One transaction spans all the records instead of one for each.
  database.transaction(() => {
    // Index 0 falls on today and later ones go back evenly. With 7300 records, index 2 lies
    // floor(2 * 3650 / 7300) = 1 day earlier, so each day gets two.
    for (let index = 0; index < count; index++) {
      const category = categories[index % categories.length]!
      const account = accounts[index % accounts.length]!
      // Amounts look scattered but repeat from run to run, between 100 and 50,099: index 1 gives
      // 8019 and index 7 gives 5533.
      const amount_minor = 100 + ((index * 7919) % 50_000)
      journal.write('transaction', 'CREATE', {
        id: randomUUID(),
        book_id: book.id,
        type: category.type,
        currency: 'CNY',
        amount: amount_minor / 100,
        amount_minor,
        trans_date: addDays(today, -Math.floor((index * 3650) / count)),
        trans_time: '12:15:00',
        category_id: category.id,
        category_name: category.name,
        account_id: account.id,
        account_name: account.name,
        notes: NOTES[index % NOTES.length],
        version: 1,
      } satisfies TransactionRow)
    }
  })
}
