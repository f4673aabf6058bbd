import { expect, test } from 'vitest'
import { findTimes } from './times'

test.each([
  ['早上8点半打车', '08:30'],
  ['晚上七点', '19:00'],
  ['中午一点', '13:00'],
  ['三点的高铁', '15:00'],
  ['夜里两点', '02:00'],
  ['凌晨4点', '04:00'],
  ['03:20', '03:20'],
  ['下午3:20', '15:20'],
  ['一点点奶茶', undefined],
  ['三点五元', undefined],
  ['午饭23.5点心8', undefined],
  ['早上8点二十块早饭', '08:00'],
])('%s is %s', (text, time) => {
  expect(findTimes(text).map(({ value }) => value)).toEqual(time ? [time] : [])
})
