import { sumExact } from '@/ledger/exact-amounts'
import { findAmounts, type Amount } from './amounts'
import { SEPARATOR, tellsOf } from './items'
import { MEASURE } from './measure-words'

export interface Paid {
  /** All that a text names as money. */
  amounts: Amount[]
  /** Those that were paid, or received. */
  paid: Amount[]
  /** The sum of several, which is none of them. */
  total?: Amount
  /** What keeps the amounts from being understood, and the one that it is about. */
  doubt?: 'VAGUE' | 'CHANGE_GIVEN' | 'UNIT_PRICE' | 'TOTAL_DIFFERS'
  about?: string
}

/** 原价 100 and 满 100 减 20 were not paid. */
const NOT_PAID =
  /(?:[充满存][^,，。]{0,6}送|油价|原价|标价|吊牌价|市场价|[满减省抵]|立减|优惠|便宜|抵扣|打折|余额|还剩|剩下?|预算|限额|不是|(?<!不)多花?|少花|超过?)了?(?:是|为)? ?$/
const VOUCHER = /^ ?的?(?:优惠|抵用|代金|现金|满减|折扣)券/
const GIVEN_BACK = /(?:找零?|找回|找我|找了) ?$/
/** 饭钱 264，AA 下来 88: the others paid the rest. 一共 50，实付 42: it was cheaper in the end. 25，不对，28 was misspoken. */
const IN_THE_END =
  /(?:(?:不对|[说记]?错了)(?:应该)?是?|实际(?:支?付|花)?了?|实付|到手价?|[券折减]后|打完折|最后(?:支?付|花)了?|我(?:只|自己)?[付出掏摊]了?|aa制?(?:下来|后)?|每人|人均|平摊|均摊) ?$/
const TOTAL = /(?:一共|总共|合计|总计|共计|加起来|共)(?:是|要)?(?:花|用|付|消费|支付)?[了费]? ?$/

/** 花了 100，其中买菜 40，水果 60. */
const OF_THESE = /^[\s,，:：(（]*(?:其中|包括|包含)/

const PER_PIECE = new RegExp(`^ ?(?:[一每/]|1)? ?(?:${MEASURE})(?![\\p{L}\\d])`, 'u')
const EACH = new RegExp(`(?:单价|每(?![人位])${MEASURE}) ?$`, 'u')
/** 早饭和午饭各 10; of people each pays for himself. */
const OF_EACH = /(?<![人们])各(?:[花买用]了?)? ?$/
const ONE_OF = new RegExp(`一(${MEASURE}) ?$`, 'u')
const SEVERAL = new RegExp(`(?:[2-9]|\\d{2,}|[两二三四五六七八九十]) ?${MEASURE}`, 'u')
const PIECES = new RegExp(`(?:\\d+|[一两二三四五六七八九十每/])? ?${MEASURE}半?`, 'gu')
const TIMES = /\d ?[元块]? ?[x×*] ?\d/

/** Nothing but these stands before a number of pieces: 买了两块蛋糕 30. */
const ONLY_VERBS = /^[\s买吃喝要点来了订拿个的]*$/
/** Shops, sites and feasts that are called by a number. */
const NAMES = /^(?:711|12306|1688|618|360|999|4399|10086|10010)$/
const ON_THE_WAY = /^[\s在去到上从给用]*$/
const CARD = /(?:卡|银行|[招建工农中交]行) ?$/
const PHONE = /(?:小米|红米|华为|荣耀) ?$/

/** Tells what was paid from what else a text says of money. The text is in lower case, its days and times blanked out. */
export function findPaid(text: string): Paid {
  const amounts = dropNames(dropPieces(findAmounts(text), text), text)
  const before = ({ start }: Amount) => text.slice(0, start)
  const refuse = (doubt: Paid['doubt'], about?: string) => ({ amounts, paid: [], doubt, about })

  const vague = amounts.find(({ isVague }) => isVague)
  if (vague) return refuse('VAGUE', text.slice(vague.start, vague.end).trim())
  if (amounts.some((amount) => GIVEN_BACK.test(before(amount)))) return refuse('CHANGE_GIVEN')

  const candidates = dropVouchers(amounts, text).filter((amount) => !NOT_PAID.test(before(amount)))
  const isOfEach = (amount: Amount) => OF_EACH.test(before(amount)) || isOneOfSeveral(amount, text)
  const isPrice = (amount: Amount) => PER_PIECE.test(text.slice(amount.end)) || EACH.test(before(amount))
  const costs = candidates.filter((amount) => !isPrice(amount))
  // What several pieces cost may be said beside the price of one.
  const told = candidates.filter(
    (amount) => !isPrice(amount) || !costs.some((cost) => areOfOneThing(amount, cost, text)),
  )
  const hasPriceOnly = told.some(isPrice) && SEVERAL.test(text)
  if (hasPriceOnly || TIMES.test(text) || candidates.some(isOfEach)) return refuse('UNIT_PRICE')

  const own = keepLast(told, text)
  // 两张共 98 is what the tickets cost, not everything.
  const isTotal = (amount: Amount, index: number) =>
    OF_THESE.test(text.slice(amount.end)) ||
    (TOTAL.test(before(amount)) && !tellsOf(text.slice(own[index - 1]?.end ?? 0, amount.start)))
  const totals = own.length > 1 ? own.filter(isTotal) : []
  const paid = own.filter((amount) => !totals.includes(amount))
  const total = totals.at(-1)
  if (total && sumExact(paid.map(({ value }) => value)) !== total.value) return refuse('TOTAL_DIFFERS')
  return { amounts, paid, total }
}

/** Between 苹果 5 块一斤 and 15 nothing else is named: 买了 3 斤，一共. */
function areOfOneThing(one: Amount, other: Amount, text: string): boolean {
  const [former, latter] = one.start < other.start ? [one, other] : [other, one]
  return !tellsOf(
    text
      .slice(former.end, latter.start)
      .replace(PIECES, '')
      .replace(/[买要来点称]了?/g, ''),
  )
}

/** 买了 2 杯，一杯 18. Where each has its own price, the pieces are told one by one. */
function isOneOfSeveral({ start }: Amount, text: string): boolean {
  const measure = ONE_OF.exec(text.slice(0, start))?.[1]
  if (!measure) return false
  const isSaidOnce = text.split(`一${measure}`).length === 2
  return isSaidOnce && new RegExp(`(?:[2-9]|\\d{2,}|[两二三四五六七八九十]) ?${measure}`, 'u').test(text)
}

/** 用了 20 的优惠券，花了 15: only 15 was paid. A voucher alone was bought. */
const dropVouchers = (amounts: Amount[], text: string) =>
  amounts.length > 1 ? amounts.filter(({ end }) => !VOUCHER.test(text.slice(end))) : amounts

/** An amount is no longer true when the next one, in a clause that says little else, tells what was paid in the end. */
function keepLast(amounts: Amount[], text: string): Amount[] {
  return amounts.filter((amount, index) => {
    const next = amounts[index + 1]
    const clause = next && text.slice(amount.end, next.start).split(SEPARATOR).at(-1)!
    return clause === undefined || !IN_THE_END.test(clause) || tellsOf(clause)
  })
}

/** In 711便利店 15 and 招行卡1234 买菜 50 only the last number is money. */
function dropNames(amounts: Amount[], text: string): Amount[] {
  const isName = ({ start, end }: Amount) => {
    const [before, number] = [text.slice(0, start), text.slice(start, end).trim()]
    if (NAMES.test(number)) return isFollowedByWord(text, end) && ON_THE_WAY.test(clauseOf(before))
    // 小米 15，大米 30 are groceries.
    const hasCost = amounts.some(
      (other) => other.start > end && !SEPARATOR.test(text.slice(end, other.start)),
    )
    return (
      hasCost &&
      ((/^\d{4}$/.test(number) && CARD.test(before)) || (/^\d{1,2}$/.test(number) && PHONE.test(before)))
    )
  }
  return amounts.some((amount) => !isName(amount)) ? amounts.filter((amount) => !isName(amount)) : amounts
}

const isFollowedByWord = (text: string, end: number) => /^ ?[\p{Script=Han}a-z]/u.test(text.slice(end))

/** What has been said since the last pause. */
const clauseOf = (before: string) => before.split(SEPARATOR).at(-1)!

/** 两块蛋糕 30 cost 30: the first number counts pieces. */
function dropPieces(amounts: Amount[], text: string): Amount[] {
  return amounts.filter((amount, index) => {
    const next = amounts[index + 1]
    if (!next || !text.slice(amount.start, amount.end).endsWith('块')) return true
    const clause = clauseOf(text.slice(0, amount.start))
    const isLast = !/^ ?\p{Script=Han}/u.test(text.slice(next.end))
    return !(ONLY_VERBS.test(clause) && isLast && !SEPARATOR.test(text.slice(amount.end, next.start)))
  })
}
