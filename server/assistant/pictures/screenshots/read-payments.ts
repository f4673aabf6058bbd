import { currencyExponent, toMinorUnits } from '@/ledger/money'
import { readMoment, type MomentRead } from '../moments'
import { heightOf, joinNeighbours, middleOf, type Piece } from '../pieces'

/** A payment in the list of an app, as far as it could be read. */
export interface PaymentRead extends MomentRead {
  merchant: string
  /** Nothing for what is neither, such as money moved to an account of one's own. */
  kind?: 'EXPENSE' | 'INCOME'
  amount_minor?: number
}

/** The comma between the thousands is easily taken for another sign, and signs for 一 and 十. */
const AMOUNT = /^(?:(支出|收入) ?)?([-+—–−一十]?) ?[¥Y]? ?((?:\d{1,3}(?:[,.;:]\d{3})+|\d+)(?:\.\d+)?) ?元?$/
/** A sum over a month, or what was left on a card. */
const BESIDE = /余额(?!宝)|支出.*收入|收入.*支出|^共?(?:支出|收入)|统计|合计/
const MONTH = /(20\d\d)年(\d{1,2})月(?!\d)/
const WEEKDAY = /(?:星期|周)[一二三四五六日天]/g

/** Reads the payments of a list from top to bottom. */
export function readPayments(lines: Piece[][], today: string, currency: string): PaymentRead[] {
  const pieces = joinNeighbours(lines.flat()).sort((a, b) => middleOf(a) - middleOf(b))
  const center = Math.max(...pieces.map(({ right }) => right)) / 2
  const amounts = pieces.filter(({ text, left }) => left > center && AMOUNT.test(text))
  const told = pieces
    .filter((piece) => !amounts.includes(piece))
    .map((piece) => ({ ...piece, ...readMoment(piece.text, today, lastDayOf(piece, pieces, today)) }))

  const days = told.filter(({ text, day, time }) => day && !time && !NAME.test(text.replace(WEEKDAY, '')))
  // Most payments of a list tell their own day, or it stands above all that happened on it.
  const tellOwnDay =
    told.filter(({ day, time }) => day && time).length || (told.some(({ time }) => time) ? 0 : days.length)
  const headings = 2 * tellOwnDay > amounts.length ? [] : days
  const texts = told.filter(
    (piece) =>
      !headings.includes(piece) && !MONTH.test(piece.text) && (piece.time || !BESIDE.test(piece.text)),
  )

  const surroundings = surroundingsOf(amounts, texts)
  return amounts.map((amount, index) => {
    const [above, below] = surroundings[index]!
    const own = texts.filter((piece) => middleOf(piece) > above && middleOf(piece) < below)
    const heading = headings.filter((piece) => middleOf(piece) < middleOf(amount)).at(-1)
    const name = own.find(({ text, day, time }) => !day && !time && NAME.test(text))
    return {
      merchant: (name?.text ?? '').slice(0, 255),
      day: own.find(({ day }) => day)?.day ?? heading?.day,
      time: own.find(({ time }) => time)?.time,
      ...readAmount(amount.text, currency),
    }
  })
}

const NAME = /\p{L}{2}/u

/** In an older list the heading of its month tells the year. */
function lastDayOf(piece: Piece, pieces: Piece[], today: string): string {
  const heading = pieces.filter(({ text, top }) => top < piece.top && MONTH.test(text)).at(-1)
  const [, year, month = ''] = MONTH.exec(heading?.text ?? '') ?? []
  const last = year && `${year}-${month.padStart(2, '0')}-31`
  return last && last < today ? last : today
}

/**
 * What belongs to each payment. Between two of them lies the widest gap; above the first and below the last one the app has
 * words of its own, and where an amount was not read, its payment belongs to no other.
 */
function surroundingsOf(amounts: Piece[], texts: Piece[]): [above: number, below: number][] {
  const borders = amounts.slice(1).map((next, index) => {
    const [start, end] = [middleOf(amounts[index]!), middleOf(next)]
    const middles = [start, ...texts.map(middleOf).filter((middle) => middle > start && middle < end), end]
    const gaps = middles
      .slice(1)
      .map((middle, place) => ({ size: middle - middles[place]!, at: middles[place]! }))
    const widest = gaps.reduce((best, gap) => (gap.size > best.size ? gap : best))
    return widest.at + widest.size / 2
  })
  const usual = 3 * Math.max(...amounts.map(heightOf))
  const above = Math.min(usual, ...borders.map((border, index) => middleOf(amounts[index + 1]!) - border))
  const below = Math.min(2 * usual, ...borders.map((border, index) => border - middleOf(amounts[index]!)))
  return amounts.map((amount, index) => [
    Math.max(borders[index - 1] ?? -Infinity, middleOf(amount) - 1.2 * above),
    Math.min(borders[index] ?? Infinity, middleOf(amount) + 1.2 * below),
  ])
}

/** An amount without its sign is no income and no expense, and one without its point is none at all. */
function readAmount(text: string, currency: string): Pick<PaymentRead, 'kind' | 'amount_minor'> {
  const [, word, sign, figures = ''] = AMOUNT.exec(text)!
  const kind =
    word === '收入' || '+十'.includes(sign || ' ') ? 'INCOME' : word || sign ? 'EXPENSE' : undefined
  const isWhole = (figures.split('.')[1] ?? '').length === currencyExponent(currency)
  return isWhole && /[1-9]/.test(figures)
    ? { kind, amount_minor: toMinorUnits(figures.replace(/[,.;:](?=\d{3})/g, ''), currency) }
    : { kind }
}
