import type { CategoryRow } from '@/ledger/types'
import { tellAmount } from '../../accounting/amounts'
import type { Answer } from './answer'
import type { Asked } from './asked'
import { DETAILS, type Detail } from './details'
import { ALL, type Period } from '../../accounting/period'
import { sumUp, sumUpEach, type Selection, type Summary } from '../../accounting/summary'

/** What a question is about beside a period, and what it is called. */
export interface Subject {
  name: string
  /** A record is meant that fits one of these. */
  selections: Selection[]
  /** Where else it may be found, when no record says it. */
  otherwise?: Subject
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
  const read = async (one: LookUp) => {
    const { database, book } = asked
    return tellSums(asked, one, await sumUp(database, book, one.period, one.subject?.selections))
  }
  const found = await read(wanted)
  if (found) return { content: found }
  const nothing = tellNothing(wanted)
  const earlier = wanted.looksBack && (await read({ ...wanted, period: ALL, details: ['LATEST'] }))
  if (earlier) return { content: `${nothing}\n${earlier}` }
  const { otherwise } = wanted.subject ?? {}
  const close = otherwise && (await read({ ...wanted, subject: otherwise }))
  return { content: close ? `${nothing}\n相近的有：${close}` : nothing }
}

/** Tells of one thing after the other, and with `adds` what they come to together. */
export async function lookUpEach(
  asked: Asked,
  wanted: Pick<LookUp, 'period' | 'type'>,
  subjects: Subject[],
  adds: boolean,
): Promise<Answer> {
  const { database, book } = asked
  const selections = subjects.map((subject) => subject.selections)
  const questions = [...selections, selections.flat()]
  const summaries = await sumUpEach(database, book, wanted.period, questions)
  const answers: string[] = []
  for (const [place, subject] of subjects.entries()) {
    const one = { ...wanted, subject, details: [] }
    answers.push((await tellSums(asked, one, summaries[place]!)) ?? tellNothing(one))
  }
  if (adds) {
    const sums = tellTypes(summaries.at(-1)!, book.currency, wanted.type)
    answers.push(...sums.map((sum) => `一共${sum}。`))
  }
  return { content: answers.join('\n') }
}

function tellNothing({ period, type, subject }: LookUp): string {
  const about = subject ? `「${subject.name}」的` : ''
  return `${period.name}没有${about}${type ? TYPE_NAMES[type] : '收支'}记录。`
}

/** Nothing where no record is found. */
async function tellSums(
  { database, book, today }: Asked,
  { period, type, subject, details }: LookUp,
  summary: Summary,
): Promise<string | undefined> {
  const { currency } = book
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
      .filter((detail) => detail !== 'CATEGORIES' || !subject?.selections[0]!.category_id)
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

/** The whole of a book begins with its first record. No period goes beyond today, but one that is still to come. */
function daysOf(summary: Summary, period: Period, today: string): Period {
  const days = TYPES.flatMap((type) => [...summary[type].days.keys()]).sort()
  const first = period.first < '0001' ? days[0]! : period.first
  const end = first <= today ? today : days.at(-1)!
  return { ...period, first, last: period.last < end ? period.last : end }
}
