import { addDays, monthAfter, monthOf } from '@/ledger/dates'
import { openJournal } from '../../books/journal'
import { adviseOn } from '../figures/advise'
import type { Asked } from '../figures/asked'
import { compare } from '../figures/compare'
import { lookUp } from '../figures/look-up'
import { ALL, monthIn, monthPeriod, periodAfter, yearBefore, type Period } from '../figures/period'
import { reckonItem } from '../figures/reckon-item'
import { reportMonth } from '../figures/report-month'
import { blankOut, plainText } from '../reading/plain-text'
import type { Answer } from './answer'
import { findPeriods } from './periods'
import { readDetails, readType, type Wish } from './read-question'
import { findSubjects } from './subject'

/** What is quoted is a name, also where it reads like a month. */
const QUOTED = /「[^」]*」|【[^】]*】|“[^”]*”|"[^"]*"|『[^』]*』/g
const OVERVIEW = /分析|收支|情况|报告|总结/
/** The other side of a comparison. */
const LAST_YEAR = /同比|去年同|[和与跟比]去年(?!的?\d|的?[一二三四五六七八九十]+月)/
const FORMER = /[和与跟比]上/

const BASIS = '统计口径：本账本已同步的支出和收入，不含账户间转账和期初余额。'

/** Answers a question about a book with its figures. */
export async function answerQuestion(asked: Asked, wish: Wish): Promise<Answer> {
  const answer = await findAnswer(asked, wish)
  return /口径|范围/.test(asked.message) ? { ...answer, content: `${answer.content}\n${BASIS}` } : answer
}

async function findAnswer(asked: Asked, wish: Wish): Promise<Answer> {
  const { message, today, database, book } = asked
  const text = plainText(message)
  const quotes = [...text.matchAll(QUOTED)].map(({ index, 0: quote }) => ({
    start: index,
    end: index + quote.length,
  }))
  const periods = findPeriods(blankOut(text, quotes), today)
  const journal = openJournal(database, book)
  const names = { categories: journal.listLive('category'), accounts: journal.listLive('account') }
  const takesAnyWord = wish !== 'CHECK_UP' && wish !== 'ADVICE'
  const subjects = findSubjects(blankOut(message, periods), names, takesAnyWord)
  const [subject] = subjects
  const said = periods.map(({ value }) => value)
  const period = said[0] ?? monthPeriod(monthOf(today))
  const month = monthIn(period)
  const details = readDetails(text)

  switch (wish) {
    case 'ADVICE':
      return adviseOn(asked, said[0] ?? { first: addDays(today, -29), last: today, name: '最近 30 天' })
    case 'ITEM':
      if (subject) return reckonItem(asked, subject, said[0] ?? ALL, !said.length)
      break
    case 'COMPARE': {
      const pair = pairUp(said, text, today)
      const isYearApart = monthIn(pair[0]) && monthIn(pair[1]) === monthAfter(monthIn(pair[0])!, -12)
      if (isYearApart && !subject) return reportMonth(asked, monthIn(pair[0])!, { besideLastYear: true })
      return compare(asked, pair, subject)
    }
    default:
  }
  const isOverview = wish === 'CHECK_UP' || wish === 'ITEM' || (OVERVIEW.test(text) && !readType(text))
  if (month && !subject && isOverview) {
    const wanted = wish === 'CHECK_UP' ? [] : details
    return reportMonth(asked, month, { suggests: /建议/.test(text), details: wanted })
  }
  const type = readType(text)
  if (subjects.length < 2) return lookUp(asked, { period, type, subject, details })
  const answers: string[] = []
  for (const one of subjects) {
    answers.push((await lookUp(asked, { period, type, subject: one, details: [] })).content)
  }
  return { content: answers.join('\n') }
}

/** The later period first. Where only one is named, the other is the one before it, or a year before. */
function pairUp(said: Period[], text: string, today: string): [Period, Period] {
  const present = monthPeriod(monthOf(today))
  const isYears = LAST_YEAR.test(text)
  const named = isYears ? said.filter(({ name }) => !/^\d{4}年$/.test(name)) : said
  const [one, other] = named
  if (one && other) return one.first < other.first ? [other, one] : [one, other]
  if (one && !isYears && FORMER.test(text)) return [periodAfter(one, 1), one]
  const now = one ?? present
  return [now, isYears ? yearBefore(now) : periodAfter(now, -1)]
}
