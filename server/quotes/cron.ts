import { chinaDateParts } from '@/ledger/calendar'

/** The least and the greatest value of each field: minute, hour, day, month and weekday, where 7 is Sunday, too. */
const RANGES = [
  [0, 59],
  [0, 23],
  [1, 31],
  [1, 12],
  [0, 7],
] as const

interface Field {
  values: Set<number>
  /** It begins with a star. */
  isOpen: boolean
}

/** Nothing for an expression that is none. */
export function readCron(expression: string): Field[] | undefined {
  const texts = expression.trim().split(/\s+/)
  const fields = RANGES.map(([least, greatest], index) => readField(texts[index] ?? '', least, greatest))
  const isWhole = texts.length === RANGES.length && fields.every((field) => field !== undefined)
  return isWhole ? fields : undefined
}

function readField(text: string, least: number, greatest: number): Field | undefined {
  const values = new Set<number>()
  for (const part of text.split(',')) {
    const [, all, first, last, step] = /^(?:(\*)|(\d+)(?:-(\d+))?)(?:\/(\d+))?$/.exec(part) ?? []
    if (!all && !first) return undefined
    const from = all ? least : Number(first)
    // `5/15` goes on from 5 to the end.
    const to = all || (step && !last) ? greatest : Number(last ?? first)
    if (from < least || to > greatest || from > to || step === '0') return undefined
    for (let value = from; value <= to; value += Number(step ?? 1)) values.add(value)
  }
  return { values, isOpen: text.startsWith('*') }
}

/** By the clock of UTC+8. Where both a day and a weekday are named, one of them is enough. */
export function matchesCron(expression: string, time: number): boolean {
  const fields = readCron(expression)
  if (!fields) return false
  const { minutes, hours, day, month, weekday } = chinaDateParts(time)
  const [minute, hour, dayOfMonth, monthOfYear, dayOfWeek] = fields as [Field, Field, Field, Field, Field]
  const isDay = dayOfMonth.values.has(day)
  const isWeekday = dayOfWeek.values.has(weekday) || (weekday === 0 && dayOfWeek.values.has(7))
  const isEither = !dayOfMonth.isOpen && !dayOfWeek.isOpen
  return (
    minute.values.has(minutes) &&
    hour.values.has(hours) &&
    monthOfYear.values.has(month) &&
    (isEither ? isDay || isWeekday : isDay && isWeekday)
  )
}
