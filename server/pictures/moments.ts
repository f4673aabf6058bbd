import { dateOf } from '@/ledger/calendar'
import { addDays } from '@/ledger/dates'

export interface MomentRead {
  day?: string
  time?: string
}

const FULL = /(20\d\d)[-/.年](\d{1,2})[-/.月](\d{1,2})(?!\d*[.,]\d)/
/** After a stray letter the first figure of the month may be lost: 了2月30日. */
const WITHOUT_YEAR = /(?<=^|\p{L}{2} )(\d{1,2})(?:月|[-/])(\d{1,2})(?:日|(?=\d\d:)|(?!\d))/u
const TIME = /([01]\d|2[0-3]):([0-5]\d)/
const WORDS: Record<string, number> = { 今: 0, 昨: -1, 前: -2 }
const WEEKDAY = /(?:星期|周)[一二三四五六日天]/
const ALL = new RegExp(
  [FULL, WITHOUT_YEAR, TIME, /[今昨前]天/, WEEKDAY].map(({ source }) => source).join('|'),
  'gu',
)

/** What a text says besides days and times. */
export const withoutMoments = (text: string) => text.replace(ALL, ' ')

/** The day and the time in a text of a list. Without a year it is the latest such day `until` then. */
export function readMoment(text: string, today: string, until = today): MomentRead {
  const full = readFullDate(text)
  if (full) return full
  const word = /([今昨前])天/.exec(text)?.[1]
  const [, month, day] = WITHOUT_YEAR.exec(text) ?? []
  return {
    day: word ? addDays(today, WORDS[word]!) : month && latestDay(Number(month), Number(day), until),
    time: timeIn(text),
  }
}

export function readFullDate(text: string): (MomentRead & { day: string }) | undefined {
  const [written, year, month, day] = FULL.exec(text) ?? []
  const date = written && dateOf(Number(year), Number(month), Number(day))
  return date ? { day: date, time: timeIn(text) } : undefined
}

function latestDay(month: number, day: number, until: string): string | undefined {
  const lastYear = Number(until.slice(0, 4))
  // The 29th of February may lie eight years back.
  const years = Array.from({ length: 9 }, (_, back) => lastYear - back)
  return years.map((year) => dateOf(year, month, day)).find((date) => date && date <= until)
}

const timeIn = (text: string) => TIME.exec(text)?.[0]
