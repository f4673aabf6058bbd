import type { Amount } from './find-amounts'
import { oneOf } from '../one-of'
import { lastClause, SEPARATOR } from './clauses'

// Numbers that only look like money, since another one beside them is what was paid.

/** Nothing but these stands before a number of pieces: 买了两块蛋糕 30. */
const ONLY_VERBS = /^[\s买吃喝要点来了订拿个的]*$/
/** Shops, sites and feasts that are called by a number, and what a car is filled with. */
const NAMES = /^(?:(?:711|12306|1688|618|360|999|4399|10086|10010) ?[\p{Script=Han}a-z]|9[258] ?加[油满])/u
const ON_THE_WAY = oneOf`^(?:[\s在去到上从给用又和整]|早上|上午|中午|下午|晚上|然后|还有|另外)*$`
const CARD = /(?:银行|[招建工农中交]行|(?:行|储蓄|信用|借记|工资)卡|账[户号]) ?$/
const PHONE = /(?:小米|红米|华为|荣耀) ?$/

/** In 711便利店 15, 招行卡1234 买菜 50 and 两块蛋糕 30 only the last number is money. */
export function dropLookalikes(found: Amount[], text: string): Amount[] {
  const amounts = found.filter((amount, index) => !countsPieces(amount, found[index + 1], text))
  const others = amounts.filter((amount) => !isName(amount, amounts, text))
  return others.length ? others : amounts
}

function countsPieces({ start, end }: Amount, next: Amount | undefined, text: string): boolean {
  if (!next || !text.slice(start, end).endsWith('块') || !isInOneClause(end, next, text)) return false
  const endsWithNext = !/^ ?\p{Script=Han}/u.test(text.slice(next.end))
  return endsWithNext && ONLY_VERBS.test(lastClause(text.slice(0, start)))
}

function isName({ start, end }: Amount, amounts: Amount[], text: string): boolean {
  const [before, number] = [text.slice(0, start), text.slice(start, end).trim()]
  if (NAMES.test(text.slice(start))) {
    const former = amounts.filter((other) => other.end <= start).at(-1)
    return ON_THE_WAY.test(lastClause(text.slice(former?.end ?? 0, start)))
  }
  // 小米 15，大米 30 are groceries.
  const hasCost = amounts.some((other) => other.start > end && isInOneClause(end, other, text))
  const isCard = /^\d{4}$/.test(number) && CARD.test(before)
  return hasCost && (isCard || (/^\d{1,2}$/.test(number) && PHONE.test(before)))
}

const isInOneClause = (end: number, later: Amount, text: string) =>
  !SEPARATOR.test(text.slice(end, later.start))
