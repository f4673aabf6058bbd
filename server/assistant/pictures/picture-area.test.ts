/*
 * Runs pictureArea on one small size in PNG, JPEG and three kinds of WebP, as each keeps its sides
 * in another place.
 */
import { expect, test } from 'vitest'
import { pictureArea } from './picture-area'

// Each is red, three points wide and five high.
test.each([
  [
    'PNG',
    'iVBORw0KGgoAAAANSUhEUgAAAAMAAAAFAQMAAAC6v8ThAAAAA1BMVEX/AAAZ4gk3AAAAC0lEQVQI12NggAEAAAoAAef42voAAAAASUVORK5CYII=',
  ],
  [
    'JPEG',
    '/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAAMCAgICAgMCAgIDAwMDBAYEBAQEBAgGBgUGCQgKCgkICQkKDA8MCgsOCwkJDRENDg8QEBEQCgwSExIQEw8QEBD/wAARCAAFAAMDAREAAhEBAxEB',
  ],
  ['lossless WebP', 'UklGRhwAAABXRUJQVlA4TA8AAAAvAgABAAcQ/Y/+ByKi/wEA'],
  ['WebP', 'UklGRjwAAABXRUJQVlA4IDAAAADQAQCdASoDAAUAAgA0JaACdLoB+AADsAD+8MQL/yC5YXXI1/8gP+QH/ID/+PIAAAA='],
  [
    'WebP with a header',
    'UklGRkgAAABXRUJQVlA4WAoAAAAQAAAAAgAABAAAQUxQSAkAAAABBxAREYiI/gcAVlA4IBgAAAAwAQCdASoD',
  ],
])('%s', (_kind, content) => {
  // Three times five gives 15. Cut to 15 bytes, a PNG ends before its width at byte 16, so the
  // read throws and the area becomes 0.
  const picture = Buffer.from(content, 'base64')
  expect(pictureArea(picture)).toBe(15)
  // One that breaks off is none.
  expect(pictureArea(picture.subarray(0, 15))).toBe(0)
})
