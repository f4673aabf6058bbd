/*
 * Joins photos given as plain text and checks which lines remain where they overlap, where only
 * prices agree, and where there are thousands.
 */
import { expect, test } from 'vitest'
import { joinPhotos } from './join-photos'

/**
 * Places can all be 0, since `joinPhotos` compares nothing but text.
 */
const lines = (text: string) =>
  text
    .split('\n')
    .map((line) => [{ text: line.trim(), left: 0, right: 0, top: 0, bottom: 0, confidence: 90 }])

const join = (...photos: string[]) =>
  joinPhotos(photos.map(lines)).map((line) => line.map(({ text }) => text).join())

test('what two photos of a long receipt show is there once, though it is cut and misread', () => {
  const first = `生菜 1 4.60
    香莱 8.83
    车厘子 79.00
    二上立名市`
  const second = `香蕉 8.83
    车厘 1 79.00
    三文鱼 49.90
    合计 142.33`
  // Without the first photo's last line, two lines match and score 2 * 2 - 2 = 2. The seam runs
  // through their middle: 香莱 is from the first photo, 车厘 1 from the second.
  expect(join(first, second)).toEqual([
    '生菜 1 4.60',
    '香莱 8.83',
    '车厘 1 79.00',
    '三文鱼 49.90',
    '合计 142.33',
  ])
})

test('what only costs the same is not the same', () => {
  expect(join('可乐 3.00\n雪碧 3.00', '牛奶 3.00\n面包 3.00')).toHaveLength(4)
})

test('ten photos with thousands of lines hold nobody up', () => {
  // Each price occurs once, so nothing is shared.
  const photos = [...'0123456789'].map((photo) =>
    Array.from({ length: 3_000 }, (_, line) => `牛奶 ${photo}${line}.00`).join('\n'),
  )
  expect(join(...photos)).toHaveLength(30_000)
})
