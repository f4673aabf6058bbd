/*
 * Plays finger gestures against usePull and checks what is shown while the finger moves and after
 * it lifts. Touch events are plain objects with one finger that starts at the origin, so a move's
 * numbers are also its travel. The refresh never answers by itself: its callbacks gather in
 * refreshes, and a test calls them when it wants the answer. Time stands still until a test moves
 * the fake clock on.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { usePull, type PullDone } from './use-pull'

let scrollTop = 0
let refreshes: PullDone[] = []

beforeEach(() => {
  vi.useFakeTimers()
  scrollTop = 0
  refreshes = []
})
afterEach(() => vi.useRealTimers())

const touch = (x: number, y: number) =>
  ({
    touches: [{ clientX: x, clientY: y }],
    cancelable: true,
    preventDefault: vi.fn(),
  }) as unknown as TouchEvent

function setUp() {
  let pull!: ReturnType<typeof usePull>
  // usePull registers an unmount hook, so it has to run inside a component's setup.
  const wrapper = mount({
    setup() {
      pull = usePull({
        threshold: () => 45,
        maxPull: () => 85,
        disabled: () => false,
        scrollTop: () => scrollTop,
        refresh: (done) => refreshes.push(done),
      })
      return () => null
    },
  })
  return {
    pull,
    wrapper,
    start: () => pull.onTouchstart(touch(0, 0)),
    move: (y: number, x = 0) => pull.onTouchmove(touch(x, y)),
    end: () => pull.onTouchend(),
  }
}

// With a threshold of 45, release asks for 0.9 * 45 = 40.5. A travel of 77 gives 40.04 and falls
// back, 78 gives 40.56 and refreshes though it was never ready, 87 gives 45.24 and is ready, and
// 1000 is held at 85.
test.each([
  [20, 'pulling', 'idle'],
  [77, 'pulling', 'idle'],
  [78, 'pulling', 'refreshing'],
  [87, 'ready', 'refreshing'],
  [1000, 'ready', 'refreshing'],
])('a finger drawn down %i px is %s, and then %s', (travel, drawn, released) => {
  const { pull, start, move, end } = setUp()
  start()
  move(travel)
  expect(pull.status.value).toBe(drawn)
  expect(pull.distance.value).toBe(Math.min(85, travel * 0.52))
  end()
  expect(pull.status.value).toBe(released)
})

test('nothing is pulled sideways, back up, or away from the top', () => {
  const { pull, start, move, end } = setUp()
  start()
  // 80 sideways against 60 down ends the gesture, so the next move counts for nothing without a
  // new touch.
  move(60, 80)
  move(200)
  expect(pull.status.value).toBe('idle')

  start()
  move(100)
  move(-5)
  expect(pull.status.value).toBe('idle')
  end()

  scrollTop = 300
  start()
  move(200)
  end()
  expect(pull.status.value).toBe('idle')
  expect(refreshes).toEqual([])
})

test('a refresh shows its result for a moment, and counts one answer only', () => {
  const { pull, start, move, end } = setUp()
  start()
  move(100)
  end()
  refreshes[0]!('账本已刷新')
  refreshes[0]!('再来一次')
  start()
  move(200)
  expect(pull.label.value).toBe('正在刷新数据...')
  vi.advanceTimersByTime(120)
  expect([pull.status.value, pull.label.value]).toEqual(['success', '账本已刷新'])
  vi.advanceTimersByTime(240)
  expect([pull.status.value, pull.distance.value]).toEqual(['idle', 0])
})

test('an answer after the page has gone changes nothing', () => {
  const { pull, wrapper, start, move, end } = setUp()
  start()
  move(100)
  end()
  // Unmounting resets and raises the serial, so the answer below is dropped before it can set a
  // timer.
  wrapper.unmount()
  refreshes[0]!()
  vi.runAllTimers()
  expect(pull.status.value).toBe('idle')
})
