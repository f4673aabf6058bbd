import { ONE, readFigure, type Figure } from '@/ledger/figures'

// Numbers as people write them: 1,234.5, 两百三, 1万2, 三点五.

const DIGITS = '零一二三四五六七八九'
const SCALES: Record<string, bigint> = { 十: 10n, 百: 100n, 千: 1000n, k: 1000n, 万: 10_000n, w: 10_000n }

const WRITTEN = String.raw`(?:\d{1,3}(?:,\d{3})+(?!\d)|\d+)(?:\.\d+)?`
const SPOKEN = '[零〇一二两三四五六七八九]'
/** In 8百货, 20万达 and 15千层 a word goes on. 3 万 may be parted. */
const SCALE = '十(?!足)|百(?![货度事香])|千(?![层岛])| ?万(?![达科家圣里])|[kw](?![a-z])'

/** A number in lower-case text, written in whichever way. */
export const NUMBER = String.raw`(?:${WRITTEN}|${SPOKEN}(?:点${SPOKEN}+)?|(?=十))(?:(?:${SCALE})零?(?:${WRITTEN}|${SPOKEN}(?:点${SPOKEN}+)?)?)*`

const PARTS = new RegExp(`${WRITTEN}|${SPOKEN}点${SPOKEN}+|${SPOKEN}|${SCALE}`, 'g')

/** Nothing for a code, which is longer than any amount. */
export function readNumber(text: string): Figure | undefined {
  let total = 0n
  /** What stands before the next 万. */
  let section = 0n
  let digits: Figure | undefined
  /** The place after the last scale: the 三 of 两百三 is thirty. */
  let place = 0n

  for (const part of text.match(PARTS) ?? []) {
    const scale = SCALES[part.trim()]
    if (part === '零' && place) {
      place = 0n
    } else if (!scale) {
      digits = readDigits(part)
      if (digits === undefined) return undefined
    } else {
      if (scale < 10_000n) section += (digits ?? ONE) * scale
      else {
        total += (section + (digits ?? 0n)) * scale
        section = 0n
      }
      digits = undefined
      place = scale / 10n
    }
  }
  const last = digits ?? 0n
  const isShort = place && last < 10n * ONE && last % ONE === 0n
  return total + section + (isShort ? last * place : last)
}

/** A number that counts hours, days or months. */
export const countOf = (text = '') => Number((readNumber(text) ?? 0n) / ONE)

function readDigits(text: string): Figure | undefined {
  const written = text
    .replaceAll(',', '')
    .replaceAll('两', '二')
    .replaceAll('〇', '零')
    .replace('点', '.')
    .replace(/[零一二三四五六七八九]/g, (digit) => String(DIGITS.indexOf(digit)))
  return /^\d{1,10}(?:\.|$)/.test(written) ? readFigure(written) : undefined
}
