import { roundDivide } from './cents'
import { Failure } from '@/base/failure'
import { currencyExponent, formatMinorUnits } from './money'

const CHAIN = /^[+-]?\d+(?:\.\d*)?(?:[+-]\d+(?:\.\d*)?)*$/
const TERM = /([+-]?)(\d+)(?:\.(\d*))?/g
const LONGEST_CHAIN = 256
const LONGEST_FRACTION = 32

/** Works out what was typed on the keypad, such as `12.5+3-1`, and rounds the result to the currency's digits. */
export function evaluateAmountExpression(text: string, currency = 'CNY'): string {
  if (text.length > LONGEST_CHAIN || !CHAIN.test(text)) throw new Failure('请输入完整的加减金额表达式')

  const digits = currencyExponent(currency)
  const terms = [...text.matchAll(TERM)]
  const scale = Math.max(digits, ...terms.map(([, , , fraction = '']) => fraction.length))
  if (scale > LONGEST_FRACTION) throw new Failure('金额小数过长')

  let sum = 0n
  for (const [, sign, whole, fraction = ''] of terms) {
    sum += BigInt(`${sign}${whole}${fraction.padEnd(scale, '0')}`)
  }
  const rounded = Number(roundDivide(sum, 1n, 10n ** BigInt(scale - digits)))
  if (!Number.isSafeInteger(rounded)) throw new Failure('金额超出安全范围')
  return formatMinorUnits(rounded, currency)
}
