/*
 * Gives `pictureArea` one tiny picture of each form it knows, whole and cut short, then JPEGs with
 * bytes slipped in ahead of their first segment.
 */
import { expect, test } from 'vitest'
import { pictureArea } from './picture-area'

const JPEG =
  '/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAAMCAgICAgMCAgIDAwMDBAYEBAQEBAgGBgUGCQgKCgkICQkKDA8MCgsOCwkJDRENDg8QEBEQCgwSExIQEw8QEBD/wAARCAAFAAMDAREAAhEBAxEB'

// Each is red, three points wide and five high.
test.each([
  [
    'PNG',
    'iVBORw0KGgoAAAANSUhEUgAAAAMAAAAFAQMAAAC6v8ThAAAAA1BMVEX/AAAZ4gk3AAAAC0lEQVQI12NggAEAAAoAAef42voAAAAASUVORK5CYII=',
  ],
  ['JPEG', JPEG],
  ['lossless WebP', 'UklGRhwAAABXRUJQVlA4TA8AAAAvAgABAAcQ/Y/+ByKi/wEA'],
  ['WebP', 'UklGRjwAAABXRUJQVlA4IDAAAADQAQCdASoDAAUAAgA0JaACdLoB+AADsAD+8MQL/yC5YXXI1/8gP+QH/ID/+PIAAAA='],
  [
    'WebP with a header',
    'UklGRkgAAABXRUJQVlA4WAoAAAAQAAAAAgAABAAAQUxQSAkAAAABBxAREYiI/gcAVlA4IBgAAAAwAQCdASoD',
  ],
])('%s', (_kind, content) => {
  // The cut to 15 bytes below ends within the four letters at 12 to 15, so PNG and WebP give 0
  // without an exception.
  const picture = Buffer.from(content, 'base64')
  expect(pictureArea(picture)).toBe(15)
  // One that breaks off is none.
  expect(pictureArea(picture.subarray(0, 15))).toBe(0)
})

const behindStart = (...bytes: number[]) => {
  const picture = Buffer.from(JPEG, 'base64')
  return Buffer.concat([picture.subarray(0, 2), Buffer.from(bytes), picture.subarray(2)])
}

test('a JPEG may fill the space before a segment, and hides its size behind nothing else', () => {
  // The inner loop skips these together with the segment's own FF, and the kind comes next.
  expect(pictureArea(behindStart(0xff, 0xff, 0xff))).toBe(15)
  // D0 carries no length, so there is nothing to jump by and the answer is 0.
  expect(pictureArea(behindStart(0xff, 0xd0))).toBe(0)
  // 7 is not FF, so the loop ends before its first round.
  expect(pictureArea(behindStart(7))).toBe(0)
})
