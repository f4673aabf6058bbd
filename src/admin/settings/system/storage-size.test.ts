/*
 * Checks the rounding and the limits between the units, and that unusable input counts as zero.
 */
import { expect, test } from 'vitest'
import { formatStorageSizeKb } from './storage-size'

// The unit is chosen before rounding, so one kilobyte below a gigabyte reads 1024.00 MB. 1152 KB
// are 1.125 MB, rounded up to 1.13.
test.each([
  [0, '0 KB'],
  [-5, '0 KB'],
  [undefined, '0 KB'],
  ['many', '0 KB'],
  [0.4, '0 KB'],
  [0.5, '1 KB'],
  [1023.5, '1024 KB'],
  [1024, '1.00 MB'],
  [1152, '1.13 MB'],
  ['2048', '2.00 MB'],
  [2 ** 20 - 1, '1024.00 MB'],
  [2 ** 20, '1.00 GB'],
  [1.5 * 2 ** 20, '1.50 GB'],
])('%s kilobytes are %s', (kb, text) => {
  expect(formatStorageSizeKb(kb).full).toBe(text)
})
