import type { CategoryRow } from '@/ledger/types'
import { tellAmount } from '../../accounting/amounts'
import type { Answer } from '../answers/answer'
import type { Asked } from './asked'
import { DETAILS, type Detail } from './details'
import { ALL, type Period } from './period'
import { sumUp, type Selection, type Summary } from './summary'

/** What a question is about beside a period, and what it is called. */
export interface Subject {
  name: string
  selection: Selection
}

export interface LookUp {
  period: Period
  /** Both, where the question leaves it open. */
  type?: CategoryRow['type']
  subject?: Subject
  details: Detail[]
  /** Where the period has nothing, the whole book may. */
  looksBack?: boolean
}

const TYPES = ['EXPENSE', 'INCOME'] as const
export const TYPE_NAMES = { EXPENSE: '支出', INCOME: '收入' }

/** Adds up or lists the records of a period. */
export async function lookUp(asked: Asked, wanted: LookUp): Promise<Answer> {
  const found = await tellSums(asked, wanted)
  if (found) return { content: found }
  const { period, type, subject, looksBack } = wanted
  const about = subject ? `「${subject.name}」的` : ''
  const nothing = `${period.name}没有${about}${type ? TYPE_NAMES[type] : '收支'}记录。`
  const earlier = looksBack && (await tellSums(asked, { ...wanted, period: ALL, details: ['LATEST'] }))
  return { content: earlier ? `${nothing}\n${earlier}` : nothing }
}

/** Tells of one thing after the other, and with `adds` what they come to together. */
export async function lookUpEach(
  asked: Asked,
  wanted: Pick<LookUp, 'period' | 'type'>,
  subjects: Subject[],
  adds: boolean,
): Promise<Answer> {
  const answers: string[] = []
  for (const subject of subjects) {
    answers.push((await lookUp(asked, { ...wanted, subject, details: [] })).content)
  }
  if (adds) {
    const { database, book } = asked
    const sums = await sumUp(database, book, wanted.period, ...subjects.map(({ selection }) => selection))
    answers.push(...tellTypes(sums, book.currency, wanted.type).map((sum) => `一共${sum}。`))
  }
  return { content: answers.join('\n') }
}

/** Nothing where no record is found. */
async function tellSums(
  { database, book, today }: Asked,
  { period, type, subject, details }: LookUp,
): Promise<string | undefined> {
  const { currency } = book
  const summary = await sumUp(database, book, period, subject?.selection)
  const types = typesIn(summary, type)
  if (!types.length) return undefined

  const about = subject ? `「${subject.name}」` : ''
  const days = daysOf(summary, period, today)
  const sums = tellTypes(summary, currency, type)
  const balance = summary.INCOME.amount - summary.EXPENSE.amount
  if (types.length > 1) sums.push(`结余 **${tellAmount(balance, currency)}**`)
  const [main] = types
  const whole = subject && details.includes('SHARE') ? await sumUp(database, book, period) : summary
  return [
    `${period.name}${about}${sums.join('，')}。`,
    ...details
      .filter((detail) => detail !== 'CATEGORIES' || !subject?.selection.category_id)
      .flatMap((detail) => DETAILS[detail](summary[main!], { days, currency, whole: whole[main!] })),
  ].join('\n')
}

const tellTypes = (summary: Summary, currency: string, type?: CategoryRow['type']) =>
  typesIn(summary, type).map(
    (one) =>
      `${TYPE_NAMES[one]} **${tellAmount(summary[one].amount, currency)}**（${summary[one].count} 笔）`,
  )

const typesIn = (summary: Summary, type?: CategoryRow['type']) =>
  (type ? [type] : TYPES).filter((one) => summary[one].count)

/** The whole of a book begins with its first record, and no period goes beyond today. */
function daysOf(summary: Summary, period: Period, today: string): Period {
  const days = TYPES.flatMap((type) => [...summary[type].days.keys()]).sort()
  const first = period.first < '0001' ? days[0]! : period.first
  const end = period.last < today ? period.last : today
  return { ...period, first, last: end > days.at(-1)! ? end : days.at(-1)! }
}
