import { findAmounts, type Amount } from './amounts/find-amounts'
import { reckon } from './amounts/reckon'
import { findDays } from './when/days'
import { blankOut } from './places'
import { plainText } from './plain-text'
import { findTimes } from './when/times'

/** The amounts that a message names; its days and times are none. */
export function amountsSaid(message: string, today: string): Amount[] {
  const text = plainText(message)
  const timeless = blankOut(text, [...findDays(text, today), ...findTimes(text)])
  return reckon(findAmounts(timeless), timeless)
}
