/*
 * Times two questions put to the rule-based answerer over a generated ten-year book, each beside a
 * plain exact sum of one month's rows from the journal. Both sides read the same database, which
 * is closed after the second comparison.
 */
import { dayIn } from '@/ledger/dates'
import { sumExact } from '@/ledger/exact-amounts'
import { answerByRules } from '../server/assistant/answers/answer-by-rules'
import { openJournal } from '../server/journal/journal'
import { openTenYears } from './household'
import { compare } from './measure'

const TODAY = '2026-12-31'
const MONTH = '2026-11'

/** Asks the assistant about a book of ten years, on the server and without a page. */
export async function askAssistant(folder: string, count: number, rounds: number) {
  const { database, book } = openTenYears(folder, count, TODAY)
  const journal = openJournal(database, book)
  const ask = (message: string) => answerByRules({ database, book, message, today: TODAY })
  // BigInt throws on a fraction or a missing value, so these rows need whole minor units.
  const addUp = () =>
    sumExact(journal.listDays(`${MONTH}-01`, dayIn(MONTH, 31)).map((row) => BigInt(row.amount_minor!)))
  const month = await compare(rounds, () => ask(`${MONTH} 的收支分析`), addUp)
  const word = await compare(rounds, () => ask(`${MONTH} 打车花了多少`), addUp)
  database.close()
  return { month, word }
}
