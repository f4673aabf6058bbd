import type { MoneyParts } from '@/ledger/money-text'

/** The decimals of a sum that is cut in two, beside the sum itself. */
const DECIMALS = 0.58

/** How wide a figure is, in the size of its type. */
export const figureWidth = ({ integer, decimal }: MoneyParts) =>
  textWidth(integer) + DECIMALS * textWidth(decimal)

/** A dot that stands for a hidden figure is as wide as a character. */
const textWidth = (text: string) =>
  [...text].reduce((sum, sign) => sum + (/[,. ]/.test(sign) ? 0.3 : sign === '•' ? 1 : 0.62), 0)
