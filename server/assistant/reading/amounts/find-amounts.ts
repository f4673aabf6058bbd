import { ONE, type Figure } from '@/ledger/figures'
import { oneOf } from '../one-of'
import type { Found } from '../places'
import { isBareAmount } from './bare-numbers'
import { CHANGE, readChange, UNIT, worthOf } from './change'
import { CURRENCY_NAME, CURRENCY_SIGN } from './currencies'
import { MEASURE } from './measure-words'
import { NUMBER, readNumber } from './numbers'

export interface Amount extends Found<Figure> {
  /** The currency that it names, if it does. */
  currency?: string
  /** 20多块 and 几十块 are no amounts that could be booked. */
  isVague: boolean
}

const AMOUNT = new RegExp(
  `(?:(?<sign>${CURRENCY_SIGN}) ?)?(?<number>${NUMBER})(?<vague>[多几](?!少)|来(?=[块元]))?` +
    `(?: ?(?:(?<currency>${CURRENCY_NAME})|(?<unit>${UNIT})多?${CHANGE}?(?: ?(?!刀)(?<kind>${CURRENCY_NAME}))?))?`,
  'gu',
)

/**
 * Whoever eats 一块 eats together, 三元 is a dairy, 三十 a day of the old year, and 1. begins a list. 双十二 is a feast, but
 * 一双十二 and 双十二块 are a pair for twelve; so is 十一, where another amount follows.
 */
const NO_MONEY = new RegExp(
  oneOf`
    一块儿?(?=[吃喝去玩看聚]) 三元(?=[牛酸奶]) 年三十 100均 买\d送\d (?<=[在去吃])九毛九
    (?<![一二两三四五六七八九十几\d])双(?:1[12](?!\d)|十[一二])(?!\s?[元块])
    (?<=^|\n|[今去前]年)十一(?![块元毛]|${MEASURE})(?=\p{Script=Han}.*[\d百千万])
    (?<=(?:^|[\n,，;；。]|[\d元块]\s)\s*)\d{1,2}(?:[、)]|\.(?!\d))\s?(?=\p{Script=Han})`,
  'gu',
)

/** All that a text names as money, in its order. The text is in lower case, its days and times blanked out. */
export function findAmounts(text: string): Amount[] {
  const plain = text.replace(NO_MONEY, (word) => ' '.repeat(word.length))
  return [...plain.matchAll(AMOUNT)].flatMap((match) => readAmount(match, plain) ?? [])
}

function readAmount(match: RegExpExecArray, text: string): Amount | undefined {
  const { sign, number = '', vague, currency, unit, kind } = match.groups!
  const [start, end] = [match.index, match.index + match[0].length]
  const before = text.slice(0, start)
  if (!sign && !unit && !currency && !isBareAmount(number, before, text.slice(end))) return undefined
  const whole = readNumber(number)
  if (!whole) return undefined
  return {
    start,
    end,
    value: (whole * worthOf(unit)) / ONE + readChange(match.groups!, unit),
    currency: sign ?? currency ?? kind,
    isVague: Boolean(vague) || match[0].endsWith('多') || isAbout(before, number),
  }
}

/** 几十, 20-30, 二三十 and 不到100. */
const isAbout = (before: string, number: string) =>
  /(?:[几数]|\d[-~到至]|不到|将近|快)$/.test(before) ||
  (/[一二三四五六七八九]$/.test(before) && !/^\d/.test(number))
