/*
 * Checks that a period chosen on a screen outlasts it, while the present one moves along with
 * time.
 */
import { beforeEach, expect, test } from 'vitest'
import { emptyDevice, signInHere } from '@/link/test-household'
import { useShownPeriod } from './use-shown-period'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

test.each([
  ['at the present month finds the new one', '2027-12', '2028-01'],
  ['at an earlier month finds that one', '2027-03', '2027-03'],
])('who left a screen %s', (what, left, found) => {
  let present = '2027-12'
  // Choosing 2027-12 while it is present stores an empty text, so the next screen asks `present`
  // and finds 2028-01. 2027-03 is stored as it is.
  useShownPeriod(what, () => present).value = left
  present = '2028-01'
  expect(useShownPeriod(what, () => present).value).toBe(found)
})
