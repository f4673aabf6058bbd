import { randomUUID } from 'node:crypto'
import { setImmediate } from 'node:timers/promises'
import { addDays, dayIn } from '@/ledger/dates'
import { sumExact } from '@/ledger/exact-amounts'
import type { TransactionRow } from '@/ledger/types'
import { answerByRules } from '../server/assistant/answers/answer-by-rules'
import { findMembership, type Membership } from '../server/books/books'
import { openJournal } from '../server/books/journal'
import { createBook } from '../server/books/new-book'
import { openDatabase, type Database } from '../server/database/database'
import { addUser } from '../server/people/users'
import { detectBills } from '../server/recurring/detect-bills'
import { compare, now } from './measure'

const TODAY = '2026-12-31'
const MONTH = '2026-11'
const NOTES = ['豆浆油条', '地铁', '和爸妈吃火锅', '超市', '水电燃气', '给小禾的礼物', '咖啡', '打车回家']

/** Asks the assistant about a book of ten years, on the server and without a page. */
export async function askAssistant(folder: string, count: number, rounds: number) {
  const database = openDatabase(folder)
  const owner = addUser(database, { phone: '13800000000', password: '' })
  const id = createBook(database, owner.id, { name: '十年', currency: 'CNY' })
  const book = findMembership(database, owner.id, id)!
  fill(database, book, count)

  const journal = openJournal(database, book)
  const ask = (message: string) => answerByRules({ database, book, message, today: TODAY })
  const addUp = () =>
    sumExact(journal.listDays(`${MONTH}-01`, dayIn(MONTH, 31)).map((row) => BigInt(row.amount_minor!)))
  const month = await compare(rounds, () => ask(`${MONTH} 的收支分析`), addUp)
  const word = await compare(rounds, () => ask(`${MONTH} 打车花了多少`), addUp)
  const longestWait = await longestTurn(() => ask('咖啡一共赚了多少'))
  const longestWaitForBills = await longestTurn(() => detectBills(database, book, TODAY))
  database.close()
  return { month, word, longestWait, longestWaitForBills }
}

function fill(database: Database, book: Membership, count: number) {
  const journal = openJournal(database, book)
  const categories = journal.listLive('category')
  const accounts = journal.listLive('account')
  database.transaction(() => {
    for (let index = 0; index < count; index++) {
      const category = categories[index % categories.length]!
      const account = accounts[index % accounts.length]!
      const amount_minor = 100 + ((index * 7919) % 50_000)
      journal.write('transaction', 'CREATE', {
        id: randomUUID(),
        book_id: book.id,
        type: category.type,
        currency: 'CNY',
        amount: amount_minor / 100,
        amount_minor,
        trans_date: addDays(TODAY, -Math.floor((index * 3650) / count)),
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

/** How long another request would have had to wait meanwhile, at the worst. */
async function longestTurn(run: () => Promise<unknown>): Promise<number> {
  const work = { longest: 0, isDone: false }
  const watch = async () => {
    for (let last = now(); !work.isDone; last = now()) {
      await setImmediate()
      work.longest = Math.max(work.longest, now() - last)
    }
  }
  const watching = watch()
  await run()
  work.isDone = true
  await watching
  return work.longest
}
