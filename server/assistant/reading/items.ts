import { sumExact } from '@/ledger/exact-amounts'
import { findAmounts, type Amount } from './amounts'
import { MEASURE } from './measure-words'

/** One thing that was paid: its amount, and the stretch of text that tells of it. */
export interface Item {
  amount: Amount
  start: number
  end: number
}

export interface Items {
  items: Item[]
  /** The sum of all, which is none of them. */
  total?: Amount
  /** What keeps the sentence from being understood, and the words that it is about. */
  doubt?: 'VAGUE' | 'CHANGE_GIVEN' | 'UNIT_PRICE' | 'TOTAL_DIFFERS'
  about?: string
}

const SEPARATOR = /[,，;；。、！!？?：:\n+]+/
/** 原价 100 and 满 100 减 20 were not paid. */
const NOT_PAID =
  /(?:原价|标价|吊牌价|市场价|[满减省抵]|立减|优惠|便宜|抵扣|打折|余额|还剩|剩下?|预算|限额|超过?)了?(?:是|为)? ?$/
const GIVEN_BACK = /(?:找零?|找回|找我|找了) ?$/
const TOTAL = /(?:一共|总共|合计|总计|共计|加起来|共)(?:是|要)?(?:花|用|付|消费|支付)?[了费]? ?$/
const PER_PIECE = new RegExp(`^ ?(?:[一每/]|1)? ?(?:${MEASURE})(?![\\p{L}\\d])`, 'u')
const EACH = new RegExp(`(?:单价|每${MEASURE}) ?$`, 'u')
const SEVERAL = new RegExp(`(?:[2-9]|\\d{2,}|[两二三四五六七八九十]) ?${MEASURE}`, 'u')
const TIMES = /\d ?[x×*] ?\d/
/** Nothing but these stands before a number of pieces: 买了两块蛋糕 30. */
const ONLY_VERBS = /^[\s买吃喝要点来了订拿个的]*$/
const SAYS_SOMETHING = /\p{Script=Han}|[a-z]{2}/u
/** Words around an amount that don't tell what it was for. */
const FILLING = /花了?|用了?|付了?|消费|支出|支付|总共|一共|合计|共|是|了|大概|大约|差不多|左右|的|钱|元|块/g
const OF_ALL = /^ *(?:这些|以上)?(?:都|全部|全是|一共|总共|合计|总计|共计|加起来)/

/** Tells the things apart that a sentence names. The text is in lower case, its days and times blanked out. */
export function findItems(text: string): Items {
  const amounts = dropNames(dropPieces(findAmounts(text), text), text)
  const clauses = splitClauses(text, amounts)
  const doubtful = amounts.find(({ isVague }) => isVague)
  if (doubtful) return { items: [], doubt: 'VAGUE', about: text.slice(doubtful.start, doubtful.end) }

  const before = ({ start }: Amount) => text.slice(0, start)
  if (amounts.some((amount) => GIVEN_BACK.test(before(amount)))) return { items: [], doubt: 'CHANGE_GIVEN' }
  const paid = amounts.filter((amount) => !NOT_PAID.test(before(amount)))
  const isPerPiece = (amount: Amount) => PER_PIECE.test(text.slice(amount.end)) || EACH.test(before(amount))
  const whole = paid.filter((amount) => !isPerPiece(amount))
  if (TIMES.test(text) || (!whole.length && paid.length && SEVERAL.test(text)))
    return { items: [], doubt: 'UNIT_PRICE' }

  const totals = whole.length > 1 ? whole.filter((amount) => TOTAL.test(before(amount))) : []
  const parts = (whole.length ? whole : paid).filter((amount) => !totals.includes(amount))
  if (totals.length && sumExact(parts.map(({ value }) => value)) !== totals.at(-1)!.value) {
    return { items: [], doubt: 'TOTAL_DIFFERS' }
  }
  return { items: joinClauses(clauses, parts, text), total: totals.at(-1) }
}

/** Shops, sites and feasts that are called by a number. */
const NAMES = /^(?:711|12306|1688|618|360|4399|10086|10010)$/

/** In 711便利店 15 the shop cost nothing. */
function dropNames(amounts: Amount[], text: string): Amount[] {
  const isName = ({ start, end }: Amount) => NAMES.test(text.slice(start, end).trim())
  return amounts.some((amount) => !isName(amount)) ? amounts.filter((amount) => !isName(amount)) : amounts
}

interface Clause {
  start: number
  end: number
}

function splitClauses(text: string, amounts: Amount[]): Clause[] {
  const cuts = [...text.matchAll(new RegExp(SEPARATOR, 'g'))].filter(
    ({ index }) => !amounts.some(({ start, end }) => start <= index && index < end),
  )
  const starts = [0, ...cuts.map((cut) => cut.index + cut[0].length)]
  const ends = [...cuts.map(({ index }) => index), text.length]
  return starts.map((start, index) => ({ start, end: ends[index]! }))
}

/** Every clause without an amount belongs to one that has: mostly to the next, which then says little itself. */
function joinClauses(clauses: Clause[], amounts: Amount[], text: string): Item[] {
  const items: Item[] = []
  let waiting: number | undefined
  for (const clause of clauses) {
    const own = amounts.filter(({ start }) => clause.start <= start && start < clause.end)
    const words = text.slice(clause.start, clause.end)
    if (own.length) {
      const parts = splitClause(clause, own, text)
      if (waiting !== undefined) parts[0]!.start = waiting
      items.push(...parts)
      waiting = undefined
    } else if (SAYS_SOMETHING.test(words) && !OF_ALL.test(words)) {
      const next = amounts.find(({ start }) => start >= clause.end)
      const leads = next && (!items.length || saysLittle(text, clauses, next))
      if (leads) waiting ??= clause.start
      else if (items.length) items.at(-1)!.end = clause.end
    }
  }
  return items
}

function saysLittle(text: string, clauses: Clause[], amount: Amount): boolean {
  const clause = clauses.find(({ start, end }) => start <= amount.start && amount.start < end)!
  const words = text.slice(clause.start, amount.start) + text.slice(amount.end, clause.end)
  return !SAYS_SOMETHING.test(words.replace(FILLING, ''))
}

/** 早餐8午餐25 names things first, 8块早餐25块午餐 amounts. Between two amounts without words the last one was paid. */
function splitClause({ start, end }: Clause, amounts: Amount[], text: string): Item[] {
  const says = (from: number, to: number) => SAYS_SOMETHING.test(text.slice(from, to).replace(FILLING, ''))
  const apart = amounts.filter((amount, index) => {
    const next = amounts[index + 1]
    return !next || says(amount.end, next.start)
  })
  const amountsFirst = apart.length > 1 && !says(start, apart[0]!.start)
  return apart.map((amount, index) => ({
    amount,
    start: index ? (amountsFirst ? amount.start : apart[index - 1]!.end) : start,
    end: index === apart.length - 1 ? end : amountsFirst ? apart[index + 1]!.start : amount.end,
  }))
}

/** 两块蛋糕 30 cost 30: the first number counts pieces. */
function dropPieces(amounts: Amount[], text: string): Amount[] {
  return amounts.filter((amount, index) => {
    const next = amounts[index + 1]
    if (!next || !text.slice(amount.start, amount.end).endsWith('块')) return true
    const clause = text.slice(0, amount.start).split(SEPARATOR).at(-1)!
    const isLast = !/^ ?\p{Script=Han}/u.test(text.slice(next.end))
    return !(ONLY_VERBS.test(clause) && isLast && !SEPARATOR.test(text.slice(amount.end, next.start)))
  })
}
