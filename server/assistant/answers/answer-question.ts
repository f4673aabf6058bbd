import { addDays, monthAfter, monthOf, readMonth } from '@/ledger/dates'
import { adviseOn } from '../figures/advise'
import type { Asked } from '../figures/asked'
import { compare } from '../figures/compare'
import type { Detail } from '../figures/details'
import { lookUp, lookUpEach, type Subject } from '../figures/look-up'
import { ALL, monthIn, monthPeriod, yearPeriod, type Period } from '../../accounting/period'
import { reckonItem } from '../figures/reckon-item'
import { reportMonth } from '../figures/report-month'
import { blankOut } from '../reading/places'
import { plainText } from '../reading/plain-text'
import type { Answer } from '../figures/answer'
import { pairUp } from './pair-up'
import { findPeriods } from './periods'
import { readDetails, readType, type Wish } from './read-question'
import { findSubjects, readNames } from './subject'

interface Topic {
  /** In lower case. */
  text: string
  periods: Period[]
  subjects: Subject[]
}

/** What is quoted is a name, also where it reads like a month. */
const QUOTED = /「[^」]*」|【[^】]*】|“[^”]*”|"[^"]*"|『[^』]*』/g
const OVERVIEW = /分析|收支|情况|报告|总结/
const BASIS = '统计口径：本账本已同步的支出和收入，不含账户间转账和期初余额。'

/** Answers a question about a book with its figures. */
export async function answerQuestion(asked: Asked, wish: Wish): Promise<Answer> {
  const answer = await findAnswer(asked, wish, readTopic(asked, wish))
  return /口径|范围/.test(asked.message) ? { ...answer, content: `${answer.content}\n${BASIS}` } : answer
}

function readTopic(asked: Asked, wish: Wish): Topic {
  const { message, today } = asked
  const text = plainText(message)
  const quotes = [...text.matchAll(QUOTED)].map(({ index, 0: { length } }) => ({
    start: index,
    end: index + length,
  }))
  const periods = findPeriods(blankOut(text, quotes), today)
  const names = readNames(asked)
  const type = readType(text)
  // 发了多少红包 asks for no income, though a category of incomes has that name.
  if (type) names.categories = names.categories.filter((category) => category.type === type)
  const takesAnyWord = wish !== 'CHECK_UP' && wish !== 'ADVICE'
  return {
    text,
    periods: periods.map(({ value }) => value),
    subjects: findSubjects(blankOut(message, periods), names, takesAnyWord),
  }
}

async function findAnswer(asked: Asked, wish: Wish, topic: Topic): Promise<Answer> {
  const { text, periods, subjects } = topic
  const [period] = periods
  const [subject] = subjects
  if (wish === 'ADVICE') {
    const lately = { first: addDays(asked.today, -29), last: asked.today, name: '最近 30 天' }
    return adviseOn(asked, period ?? lately)
  }
  if (wish === 'ITEM' && subject) return reckonItem(asked, subject, period ?? ALL, !period)
  if ((wish === 'COMPARE' && subjects.length < 2) || periods.length > 1) {
    const pair = pairUp(periods, text, asked.today)
    const [month, former] = pair.map(monthIn)
    const isYearApart = month && former === monthAfter(month, -12)
    return isYearApart && !subject
      ? reportMonth(asked, month, { besideLastYear: true })
      : compare(asked, pair, subject, readType(text))
  }
  return showPeriod(asked, wish, topic)
}

/** What is meant where nobody has said of which time. */
function usualPeriod(text: string, details: Detail[], isOfOne: boolean, today: string): Period {
  // When was the wardrobe bought, and what is the dearest that one ever has? That may be long ago.
  if (details.includes('LATEST') || /过最/.test(text) || (isOfOne && details.includes('DAYS'))) return ALL
  return details.includes('MONTHS') ? yearPeriod(readMonth(today).year) : monthPeriod(monthOf(today))
}

/** The report of a month, or the sums that were asked for. */
async function showPeriod(asked: Asked, wish: Wish, { text, periods, subjects }: Topic): Promise<Answer> {
  const type = readType(text)
  const details = readDetails(text)
  const period = periods[0] ?? usualPeriod(text, details, subjects.length > 0, asked.today)
  const month = monthIn(period)
  const isOverview = wish !== 'SUM' || (OVERVIEW.test(text) && !type)
  if (month && !subjects.length && isOverview) {
    const suggests = /建议/.test(text)
    return reportMonth(asked, month, { suggests, details: wish === 'CHECK_UP' ? [] : details })
  }
  if (subjects.length < 2) {
    const [subject] = subjects
    return lookUp(asked, { period, type, subject, details, looksBack: subject && !periods.length })
  }
  return lookUpEach(asked, { period, type }, subjects, /一共|总共|合计|加(?!油)/.test(text))
}
