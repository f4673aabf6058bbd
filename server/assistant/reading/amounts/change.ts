import { ONE, type Figure } from '@/ledger/figures'
import { oneOf } from '../one-of'
import { MEASURE } from './measure-words'
import { NEXT } from './next-words'
import { readNumber } from './numbers'

// Yuan and the smaller coins behind them: 23块5, 两块五毛, 四块五毛六.

export const UNIT = `(?:元(?!宝|旦|宵)|块|毛(?!线|巾|衣|肚|豆)|角(?!形|裤|落))钱?|圆|大洋|分钱`

/** Words that begin with a number: 8块三明治 costs 8, not 8.3. */
const NUMBER_WORD = oneOf`
  二(?:手|维|锅头|胎) 三(?:明治|文鱼|只|星|元|杯|黄鸡|鲜|轮|亚) 四(?:川|季|喜) 五(?:花|香(?!蕉)|粮|谷|金|仁|常|菱|星) 六(?:神|味|必)
  七(?:喜|夕|匹|分|彩) 八(?:宝|角|喜|爪|珍) 九(?:阳|寨|制)`
/** What counts things is no money: 8块2瓶. */
const COUNTS = `\\d|\\.\\d|[a-z十百千万]|${MEASURE}`
/** What is said behind 块 or 毛. 一 and 两 begin too many words. */
const SPOKEN = `[一两](?=[毛角分]| *${NEXT.source})|(?!${NUMBER_WORD.source})[二三四五六七八九](?!${COUNTS})`

const TENTHS = `(?:(?<change>\\d{1,2})(?!${COUNTS})[毛角]?|(?:零(?=.[毛角]))?(?<spoken>${SPOKEN})[毛角]?|(?<half>半)(?![价个天年月夜]))`
const CENTS = `(?<=[毛角])(?<cents>[\\d一二三四五六七八九](?=分(?!钟))|\\d(?!${COUNTS})|${SPOKEN})分?`

/** What follows a unit, as a part of a pattern whose groups `readChange` reads. */
export const CHANGE = `(?:${TENTHS}(?:${CENTS})?)`

/** What one of a unit is worth. */
export const worthOf = (unit = ''): Figure =>
  ({ 毛: ONE / 10n, 角: ONE / 10n, 分: ONE / 100n })[unit[0] ?? ''] ?? ONE

export function readChange(
  { change, spoken, half, cents }: Record<string, string | undefined>,
  unit?: string,
) {
  const tenth = worthOf(unit) / 10n
  const tenths = half ? 5n * ONE : (readNumber(spoken ?? change ?? '') ?? 0n)
  const isHundredths = change?.length === 2
  return (tenths * tenth) / ONE / (isHundredths ? 10n : 1n) + (readNumber(cents ?? '') ?? 0n) / 100n
}
