import { ONE, type Figure } from '@/ledger/figures'
import { THING } from '../clues'
import { oneOf } from '../one-of'
import type { Found } from '../places'
import { CURRENCY_NAME, CURRENCY_SIGN } from './currencies'
import { MEASURE } from './measure-words'
import { NUMBER, readNumber } from './numbers'

export interface Amount extends Found<Figure> {
  /** The currency that it names, if it does. */
  currency?: string
  /** 20多块 and 几十块 are no amounts that could be booked. */
  isVague: boolean
}

/** Whoever dictates makes no pause: 打车三十五然后吃饭. So a spoken number is an amount where one of these follows. */
const NEXT = oneOf`
  $ [^\p{L}\d] [的买吃用给交钱又再还整和跟坐去喝看点请充修洗寄换剪] 包邮 一${MEASURE} 一共 总共 然后 接着 后来 另外 顺便
  [早中下晚][上午饭餐] [今昨前]天 坐车 ${THING}`
/** Words that begin with a number: 8块三明治 costs 8, not 8.3. */
const NUMBER_WORD = oneOf`
  二(?:手|维|锅头|胎) 三(?:明治|文鱼|只|星|元|杯|黄鸡|鲜|轮|亚) 四(?:川|季|喜) 五(?:花|香|粮|谷|金|仁|常|菱|星) 六(?:神|味|必)
  七(?:喜|夕|匹|分|彩) 八(?:宝|角|喜|爪|珍) 九(?:阳|寨|制|毛九)`
const COUNTS = `\\d|\\.\\d|[a-z十百千万]|${MEASURE}`
/** What is said behind 块 or 毛 without a unit. 一 and 两 begin too many words. */
const DIGIT = `[一两](?=[毛角分]| *${NEXT.source})|(?!${NUMBER_WORD.source})[二三四五六七八九](?!${COUNTS})`
/** The 5 of 23块5, the 五毛 of 两块五毛, the 五毛六 of 四块五毛六. What counts things is no money: 8块2瓶. */
const CHANGE =
  `(?:(?:(?<change>\\d{1,2})(?!${COUNTS})[毛角]?|(?:零(?=.[毛角]))?(?<spoken>${DIGIT})[毛角]?|(?<half>半))` +
  `(?:(?<=[毛角])(?<cents>[\\d一二三四五六七八九](?=分(?!钟))|\\d(?!${COUNTS})|${DIGIT})分?)?)`
const UNIT = `(?:元(?!宝|旦|宵)|块|毛(?!线|巾|衣|肚|豆)|角(?!形|裤|落))钱?|圆|大洋|分钱`

const AMOUNT = new RegExp(
  `(?:(?<sign>${CURRENCY_SIGN}) ?)?(?<number>${NUMBER})(?<vague>[多几](?!少)|来(?=[块元]))?` +
    `(?: ?(?:(?<currency>${CURRENCY_NAME})|(?<unit>${UNIT}))多?${CHANGE}?(?: ?(?!刀)(?<kind>${CURRENCY_NAME}))?)?`,
  'gu',
)

/** What the units of the smaller coins are worth. */
const COINS: Record<string, Figure> = { 毛: ONE / 10n, 角: ONE / 10n, 分: ONE / 100n }

/** 三五个 and 3-5岁 count something, 5g and 15pro are names. */
const GOES_ON = new RegExp(`^(?: ?${MEASURE}|[-~]\\d|[a-z]|亿|\\ufe0f)`, 'u')
/** As in a4 or 尾号1234. */
const IN_A_NAME =
  /(?:[a-z]|(?:第|初|双|尾号|末四位|[卡单编房]号|[栋幢]|单元|验证码|密码|身高|体重|气温|\d[.-])(?:是|为)?[:：]? ?)$/
const SPOKEN_ENDS = new RegExp(`^ *${NEXT.source}`, 'u')
const PAID = new RegExp(`(?:[花付交]了?|用了|花费|${THING}) ?$`)
/** 早 5 午 15 晚 20: in 午 15 晚 nobody counts nights. */
const MEAL = /(?<![今明昨前])[早午晚] ?$/
const DEVICE = /(?:iphone|ipad|switch|mate|windows|macbook|watch) ?$/
const SHARED_BILL = /(?:^|[^a-z])aa$/
/** Whoever eats 一块 eats together, 三元 is a dairy, 三十 a day of the old year, and 1. begins a list. */
const NO_MONEY =
  /一块儿?(?=[吃喝去玩看聚])|三元(?=[牛酸奶])|年三十|100均|买\d送\d|(?<=(?:^|[\n,，;；。]|[\d元块] ) *)\d{1,2}(?:[、)]|\.(?!\d)) ?(?=\p{Script=Han})/gu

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
    value: (whole * (COINS[unit?.[0] ?? ''] ?? ONE)) / ONE + readChange(match.groups!, unit),
    currency: sign ?? currency ?? kind,
    isVague:
      Boolean(vague) ||
      match[0].endsWith('多') ||
      /(?:[几数]|\d[-~到至]|不到|将近|快)$/.test(before) ||
      // 二三十块
      /[一二三四五六七八九][^\d]/.test(before.slice(-1) + number[0]),
  }
}

/** Without 元 or 块 a number can be anything. Spoken ones have tens at least: words are full of 一 and 三. */
function isBareAmount(number: string, before: string, rest: string): boolean {
  if (MEAL.test(before)) return true
  if (
    (GOES_ON.test(rest) && !/\.\d\d$/.test(number)) ||
    (IN_A_NAME.test(before) && !SHARED_BILL.test(before))
  )
    return false
  if (/^\d{1,2}$/.test(number) && DEVICE.test(before)) return false
  if (/\d/.test(number)) return !/^0\d/.test(number)
  return number.length > 1 && /[十百千万]/.test(number) && (SPOKEN_ENDS.test(rest) || PAID.test(before))
}

function readChange(groups: Record<string, string | undefined>, unit = ''): Figure {
  const { change, spoken, half, cents } = groups
  const coin = COINS[unit[0] ?? ''] ?? ONE
  if (cents) return readChange({ ...groups, cents: undefined }, unit) + readNumber(cents)! / 100n
  if (half) return coin / 2n
  if (spoken) return (readNumber(spoken)! * coin) / ONE / 10n
  if (!change) return 0n
  return (BigInt(change) * coin) / (change.length === 2 ? 100n : 10n)
}
