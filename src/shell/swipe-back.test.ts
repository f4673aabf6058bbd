import { expect, test } from 'vitest'
import { isSwipeBack } from './swipe-back'

const WIDTH = 390

interface Swipe {
  x: number
  right: number
  down?: number
  time?: number
}

test.each<[what: string, swipe: Swipe, overPage: boolean, overDialog: boolean]>([
  ['from the left edge inwards', { x: 20, right: 70 }, true, true],
  ['from the right edge inwards', { x: 370, right: -70 }, true, true],
  ['from the left edge outwards', { x: 70, right: -69 }, false, false],
  ['in the middle', { x: 200, right: 90 }, false, true],
  ['in the middle, and short', { x: 200, right: 70 }, false, false],
  ['from the edge, and too short', { x: 20, right: 60 }, false, false],
  ['that goes down as well', { x: 20, right: 100, down: 80 }, false, false],
  ['that takes its time', { x: 20, right: 100, time: 651 }, false, false],
])('a swipe %s', (_what, { x, right, down = 0, time = 650 }, overPage, overDialog) => {
  const [from, to] = [
    { x, y: 300, time: 0 },
    { x: x + right, y: 300 + down, time },
  ]
  expect([isSwipeBack(from, to, WIDTH, false), isSwipeBack(from, to, WIDTH, true)]).toEqual([
    overPage,
    overDialog,
  ])
})
