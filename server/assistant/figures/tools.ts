/*
 * Defines the functions that a model may call over a book and the one entrance to them. `callTool`
 * finds a tool by name, the wrapper made by `tool` checks the wishes against the tool's schema,
 * and only then does the work begin. `periodOf` and `subjectOf` turn loose wishes into a period
 * and a selection, and throw a `Failure` for what they can't resolve. `callTool` turns each
 * `Failure` into an ordinary answer, which the model reads and can act on, while other errors go
 * on to the caller.
 */
import { Type, type Static, type TObject } from 'typebox'
import { validateDate } from '@/ledger/calendar'
import { dayName } from '@/ledger/date-names'
import { Failure } from '@/base/failure'
import { openJournal } from '../../journal/journal'
import { isLike } from '../../requests/descriptions'
import type { Answer } from './answer'
import type { Asked } from './asked'
import { draftAsTold, DraftWishes } from '../reading/draft-as-told'
import type { Detail } from './details'
import { lookUp, type Subject } from './look-up'
import { ALL, monthIn, monthPeriod, type Period } from '../../accounting/period'
import { reckonItem } from './reckon-item'
import { reportMonth } from './report-month'

/**
 * A function over a book, as a model gets it. It writes nothing, and its answer is exact: the words hold every figure, and the
 * card is complete.
 */
export interface Tool {
  name: string
  /** When to take it. */
  description: string
  /** Its wishes, as a JSON schema. */
  parameters: TObject
  run(asked: Asked, wishes: unknown): Promise<Answer>
}

/**
 * The form is only described to the model, not enforced by a pattern; `periodOf` checks the days
 * later.
 */
const day = (description: string) => Type.Optional(Type.String({ description: `${description}, YYYY-MM-DD` }))
const Days = { first_day: day('First day of the period'), last_day: day('Last day of the period') }

/**
 * The schema of `look_up_records` has no wish for details, so a look-up asks for all of these.
 */
const EVERYTHING: Detail[] = ['CATEGORIES', 'ACCOUNTS', 'LARGEST', 'AVERAGE', 'DAYS', 'WEEKS']

/**
 * Names and descriptions are sent to the model as they stand here. `DRAFTS` in compose-answer.ts
 * repeats the name `draft_records`: if only one of the two changed, `draftByModel` would offer no
 * tool at all and drafts would no longer be recognised by their tool.
 */
export const TOOLS: Tool[] = [
  tool(
    'draft_records',
    'Drafts records from the message of the person, who confirms them before anything is booked. Not for loans, transfers or other currencies.',
    DraftWishes,
    async (asked, { records }) => draftAsTold(asked, records),
  ),
  tool(
    'look_up_records',
    'Adds up and lists expenses and incomes of a period, of one category, account, tag or word if given. Without days it covers the whole book.',
    Type.Object({
      ...Days,
      type: Type.Optional(Type.Enum(['EXPENSE', 'INCOME'])),
      category: Type.Optional(Type.String({ description: 'Name of a category' })),
      account: Type.Optional(Type.String({ description: 'Name of an account' })),
      tag: Type.Optional(Type.String()),
      word: Type.Optional(Type.String({ description: 'A word in notes, tags or names' })),
    }),
    async (asked, { type, ...wishes }) => {
      // Throws for a category or account that the book lacks, so that no look-up runs with a
      // filter silently dropped.
      const subject = subjectOf(asked, wishes)
      return lookUp(asked, { period: periodOf(wishes), type, subject, details: EVERYTHING })
    },
  ),
  tool(
    'report_month',
    'Reports on a month with a card: totals, savings, health score and payment methods, beside the same month a year ago if asked.',
    Type.Object({
      month: Type.String({ description: 'YYYY-MM', pattern: '^\\d{4}-(0[1-9]|1[0-2])$' }),
      beside_last_year: Type.Optional(Type.Boolean()),
    }),
    async (asked, { month, beside_last_year }) =>
      reportMonth(asked, month, { besideLastYear: beside_last_year, details: ['CATEGORIES', 'LARGEST'] }),
  ),
  tool(
    'reckon_item',
    'Reckons with a card what an item or a small business cost and brought in. Without days it covers the whole book.',
    Type.Object({
      ...Days,
      name: Type.String({ minLength: 1, description: 'A word that its records have' }),
    }),
    async (asked, { name, ...days }) =>
      reckonItem(asked, { name, selections: [{ keyword: name }] }, periodOf(days), !days.first_day),
  ),
]

/** Carries out what a model has chosen. What it can't do it says, so that the model can choose better. */
export async function callTool(asked: Asked, name: string, wishes: unknown): Promise<Answer> {
  const chosen = TOOLS.find((one) => one.name === name)
  if (!chosen) return { content: `没有名为 ${name} 的功能。` }
  try {
    // The `await` matters: without it a rejected promise would leave the `try` before the `catch`
    // could turn a `Failure` into an answer.
    return await chosen.run(asked, wishes)
  } catch (error) {
    if (error instanceof Failure) return { content: error.message }
    throw error
  }
}

/**
 * Ties a schema to the work done with it, so that `work` gets typed wishes while the list holds
 * plain `Tool`s that take `unknown`.
 */
function tool<Wishes extends TObject>(
  name: string,
  description: string,
  parameters: Wishes,
  work: (asked: Asked, wishes: Static<Wishes>) => Promise<Answer>,
): Tool {
  // Made once for each tool when the module loads, and used again by every call.
  const isWish = isLike(parameters)
  return {
    name,
    description,
    parameters,
    async run(asked, wishes) {
      // Since `run` is async, this becomes a rejection that `callTool` answers with its message.
      // Arguments that were no JSON reach most tools as null and end here.
      if (!isWish(wishes)) throw new Failure('参数不符合说明，请按说明重新填写。')
      return work(asked, wishes)
    },
  }
}

/**
 * Turns optional days into a period. Without either it is the whole book; with one, the other side
 * stays open, so a lone first_day of 2027-03-01 runs to `ALL.last`.
 */
function periodOf({ first_day, last_day }: { first_day?: string; last_day?: string }): Period {
  if (!first_day && !last_day) return ALL
  // The outer bounds of `ALL` pass as they are; other days have to get through `validateDate`.
  const [first, last] = [first_day ?? ALL.first, last_day ?? ALL.last].map((text) =>
    [ALL.first, ALL.last].includes(text) ? text : validateDate(text),
  ) as [string, string]
  // This compares text, which puts days in order because year, month and day stand in that
  // sequence with fixed widths.
  if (first > last) throw new Failure('开始日期不能晚于结束日期')
  // Days that make up a month take that month's own period and name: 2027-03-01 to 2027-03-31 is
  // told as 2027年3月 and not as two dates.
  const month = monthIn({ first, last, name: '' })
  if (month) return monthPeriod(month)
  return { first, last, name: first === last ? dayName(first) : `${first} 至 ${last}` }
}

interface Names {
  category?: string
  account?: string
  tag?: string
  word?: string
}

/**
 * Gathers the names given into one selection, with a label for the answer. Undefined means that
 * nothing narrows the look-up.
 */
function subjectOf({ database, book }: Asked, { category, account, tag, word }: Names): Subject | undefined {
  const journal = openJournal(database, book)
  const idOf = (kind: 'category' | 'account', name?: string) => {
    // Names have to match exactly. Without a name no row is found, and the id stays undefined
    // without a complaint.
    const row = journal.listLive(kind).find((one) => one.name === name)
    if (name && !row) throw new Failure(`账本里没有「${name}」，可以改用 word 查找。`)
    return row?.id
  }
  // Leaves out what is missing or empty: category 餐饮 with tag 出差 gives "餐饮 · #出差".
  const name = [category, account, tag && `#${tag}`, word].filter(Boolean).join(' · ')
  if (!name) return undefined
  const selection = {
    category_id: idOf('category', category),
    account_id: idOf('account', account),
    tag,
    keyword: word,
  }
  return { name, selections: [selection] }
}
