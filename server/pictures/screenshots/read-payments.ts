import { addDays } from '@/ledger/dates'
import { isOwnMoney } from '@/ledger/matching/own-money'
import { isUnpaid } from '@/ledger/matching/unpaid'
import { currencyExponent, toMinorUnits } from '@/ledger/money'
import { readMoment, withoutMoments, type MomentRead } from '../moments'
import { heightOf, isAtLevel, joinNeighbours, middleOf, type Piece } from '../pieces'
import { findMissed, isOver, proveAmount } from '../sure-amounts'

/** A payment in the list of an app, as far as it could be read. */
export interface PaymentRead extends MomentRead {
  merchant: string
  /** Nothing for what is neither, such as money moved to an account of one's own. */
  kind?: 'EXPENSE' | 'INCOME'
  amount_minor?: number
}

/** The comma between the thousands is easily taken for another sign or two, and signs for characters. */
const AMOUNT =
  /^(?:(支出|收入) ?)?([-+—–−=一二十]?) ?[¥Y半关羊]? ?((?:\d{1,3}(?:[,.;:]{1,2}\d{3})+|\d+)(?:\.\d+)?) ?元?$/
/** A sum over a month, or what was left on a card. */
const BESIDE = /余额(?!宝)|支出.*收入|收入.*支出|^共?(?:支出|收入)|统计|合计/
const MONTH = /^[^\p{L}\d]*(20\d\d)年(\d{1,2})月(?!\d)/u
const NAME = /\p{L}{2}/u
/** Money that stays one's own. */
const MOVED = /提现|还款|转入|转出|转账|充值|理财|基金|零钱通|余额宝/
/** So many amounts without a sign are no accident. */
const FEW = 3

type Told = Piece & MomentRead

interface List {
  amounts: Piece[]
  /** What else belongs to payments. */
  texts: Told[]
  dayOf: (piece: Told) => string | undefined
}

/** A payment among the others of its list. */
interface Row {
  at: number
  own: Told[]
  payment: PaymentRead
}

/** Reads the payments of a list from top to bottom, with what a second look at their amounts has found. */
export function readPayments(
  lines: Piece[][],
  figures: Piece[],
  today: string,
  currency: string,
): PaymentRead[] {
  const list = readList(lines, figures, today)
  const rows = rowsOfAmounts(list, figures, currency)
  return [...rows, ...(rows.length ? rowsWithoutAmount(list, rows) : [])]
    .sort((a, b) => a.at - b.at)
    .map(({ payment }) => payment)
    .map(withoutOddDay)
}

/** Cards may list a payment some days after it was made. */
const LATE = 3

/** The latest come first. A day far out of this order was read wrongly: 12月11日 becomes 12月1日. */
function withoutOddDay(payment: PaymentRead, index: number, payments: PaymentRead[]): PaymentRead {
  const { day } = payment
  const [former, next] = [payments[index - 1]?.day, payments[index + 1]?.day]
  if (!day || !former || !next || former < next) return payment
  const isOdd = day > addDays(former, LATE) || day < addDays(next, -LATE)
  return isOdd ? { ...payment, day: undefined } : payment
}

const fromTop = (one: Piece, other: Piece) => middleOf(one) - middleOf(other)
const piecesOf = (lines: Piece[][]) => joinNeighbours(lines.flat()).sort(fromTop)

export const findAmounts = (lines: Piece[][]) => amountsAmong(piecesOf(lines))

function amountsAmong(pieces: Piece[]): Piece[] {
  const center = Math.max(...pieces.map(({ right }) => right)) / 2
  return pieces.filter(({ text, left }) => left > center && AMOUNT.test(text))
}

function readList(lines: Piece[][], figures: Piece[], today: string): List {
  const seen = piecesOf(lines)
  const missed = findMissed(seen, amountsAmong(seen), figures)
  const others = seen.filter((piece) => !missed.some((amount) => isOver(amount, piece)))
  const pieces = [...others, ...missed].sort(fromTop)
  const amounts = amountsAmong(pieces)
  const told = pieces
    .filter((piece) => !amounts.includes(piece))
    .map((piece): Told => ({ ...piece, ...momentOf(piece, pieces, today) }))

  const days = told.filter(({ day, time }) => day && !time)
  // Most payments of a list tell their own day, or it stands above all that happened on it. The clock is above all days.
  const tellTimes = told.some((piece) => piece.time && days[0] && middleOf(piece) > middleOf(days[0]))
  const tellOwnDay = told.filter(({ day, time }) => day && time).length || (tellTimes ? 0 : days.length)
  const headings = 2 * tellOwnDay > amounts.length ? [] : days
  return {
    // Beside a day stands what was spent on it.
    amounts: amounts.filter((piece) => !headings.some((heading) => isAtLevel(heading, piece))),
    texts: told.filter(
      (piece) =>
        !headings.includes(piece) && !MONTH.test(piece.text) && (piece.time || !BESIDE.test(piece.text)),
    ),
    dayOf: (piece) =>
      piece.day ?? headings.filter((heading) => middleOf(heading) < middleOf(piece)).at(-1)?.day,
  }
}

function rowsOfAmounts({ amounts, texts, dayOf }: List, figures: Piece[], currency: string): Row[] {
  const surroundings = surroundingsOf(amounts, texts)
  // The bill of a credit card writes no sign before what was spent.
  const isOfCard = amounts.length >= FEW && !amounts.some(({ text }) => kindOf(text))
  return amounts.map((amount, index) => {
    const [above, below] = surroundings[index]!
    const own = texts.filter((piece) => middleOf(piece) > above && middleOf(piece) < below)
    const says = (pattern: RegExp) => own.some(({ text }) => pattern.test(text))
    const proven = proveAmount(amount, figures)
    const kind = isOfCard && !says(MOVED) ? 'EXPENSE' : kindOf(proven ?? amount.text)
    const isNeither = own.some(({ text }) => isUnpaid(text) || isOwnMoney(text))
    const payment: PaymentRead = {
      merchant: nameIn(own),
      day: own.find(({ day }) => day)?.day ?? dayOf(amount),
      time: own.find(({ time }) => time)?.time,
      kind: isNeither ? undefined : kind,
      amount_minor: proven ? readAmount(proven, currency) : undefined,
    }
    return { at: middleOf(amount), own, payment }
  })
}

/** Where an amount was not read at all, its payment still has a moment, which belongs to no other. */
function rowsWithoutAmount({ texts, dayOf }: List, rows: Row[]): Row[] {
  const left = texts.filter((text) => !rows.some(({ own }) => own.includes(text)))
  return left.flatMap((moment) => {
    const day = moment.time && dayOf(moment)
    if (!day) return []
    const own = left.filter((text) => {
      const distance = middleOf(moment) - middleOf(text)
      return distance > 0 && distance < 5 * heightOf(moment)
    })
    return [{ at: middleOf(moment), own, payment: { merchant: nameIn(own), day, time: moment.time } }]
  })
}

function nameIn(texts: Told[]): string {
  const name = texts.find(({ text, day, time }) => !day && !time && NAME.test(text))?.text ?? ''
  // What did not fit ends in dots.
  return name.replace(/[\s,.·…]+$/, '').slice(0, 255)
}

/** A day inside a name is a part of it. */
function momentOf(piece: Piece, pieces: Piece[], today: string): MomentRead {
  const moment = readMoment(piece.text, today, lastDayOf(piece, pieces, today))
  return moment.time || !NAME.test(withoutMoments(piece.text).replace(/支出|收入/g, '')) ? moment : {}
}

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

/** An amount without its sign is no income and no expense. */
function kindOf(text: string): PaymentRead['kind'] {
  const [, word, sign] = AMOUNT.exec(text)!
  if (word === '收入' || '+十二'.includes(sign || ' ')) return 'INCOME'
  return word || sign ? 'EXPENSE' : undefined
}

/** One without its point is none at all. */
function readAmount(text: string, currency: string): number | undefined {
  const plain = AMOUNT.exec(text)![3]!.replace(/[,.;:]{1,2}(?=\d{3})/g, '')
  const cents = plain.split('.')[1] ?? ''
  const isWhole = cents.length === currencyExponent(currency) && !/^0\d/.test(plain)
  return isWhole && /[1-9]/.test(plain) ? toMinorUnits(plain, currency) : undefined
}
