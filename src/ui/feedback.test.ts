/*
 * Checks when a tap, a deletion, a success or a press makes a tone or a vibration. The browser's
 * audio and vibration are replaced by two shared spies, and `window.AndroidBridge` is set only by
 * the tests that need a shell. Each test starts with the spies and localStorage cleared, and ends
 * without a shell and with real timers. Effects are read by counting calls, so one oscillator must
 * set its frequency exactly once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  installGlobalFeedback,
  playFeedback,
  setHapticEnabled,
  setSoundEnabled,
  triggerHaptic,
} from './feedback'

const vibrate = vi.fn()
const startedTones = vi.fn()

class QuietAudioContext {
  /**
   * As it is already running, `play` meets no await and the tones are noted before `playFeedback`
   * returns.
   */
  state = 'running'
  currentTime = 0
  destination = {}
  createOscillator() {
    const frequency = { setValueAtTime: startedTones, exponentialRampToValueAtTime() {} }
    return { frequency, connect: (next: unknown) => next, start() {}, stop() {} }
  }
  createGain() {
    const steps = ['setValueAtTime', 'linearRampToValueAtTime', 'exponentialRampToValueAtTime']
    return { gain: Object.fromEntries(steps.map((step) => [step, () => {}])), connect() {} }
  }
}

function fail() {
  throw new Error('no engine')
}

/** The number of vibrations felt so far. */
function press(id: string, after = 100) {
  // The clock moves before the press, so the default of 100 ms clears the gap of 70 ms. Fake
  // timers must be on.
  vi.advanceTimersByTime(after)
  document.getElementById(id)!.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  return vibrate.mock.calls.length
}

beforeEach(() => {
  vi.stubGlobal('AudioContext', QuietAudioContext)
  Object.assign(navigator, { vibrate })
  localStorage.clear()
  vi.clearAllMocks()
})
afterEach(() => {
  delete window.AndroidBridge
  vi.useRealTimers()
})

test('nothing sounds or moves until it is switched on, except for a preview', () => {
  playFeedback('tap')
  expect([startedTones, vibrate].map((effect) => effect.mock.calls.length)).toEqual([0, 0])
  playFeedback('tap', true)
  // The clock stands at 0, so the start is lifted to 0.001.
  expect(startedTones).toHaveBeenCalledWith(950, 0.001)
  expect(vibrate).toHaveBeenCalledWith([12])
  // A kind without a pattern is passed over, so the count stays at the one vibration of the tap.
  triggerHaptic('unheard of' as 'light', true)
  expect(vibrate).toHaveBeenCalledTimes(1)
})

test('the Android shell plays its own sounds, and the arpeggio sounds beside them', () => {
  const playNativeSound = vi.fn()
  const performHaptic = vi.fn()
  window.AndroidBridge = { playNativeSound, performHaptic }
  playFeedback('delete', true)
  expect(startedTones).not.toHaveBeenCalled()
  playFeedback('success', true)
  // Four notes from the success alone: the shell took the deletion, so no drop was played for it.
  expect(startedTones).toHaveBeenCalledTimes(4)
  expect(playNativeSound.mock.calls).toEqual([['delete'], ['success']])
  expect(performHaptic.mock.calls).toEqual([['delete'], ['success']])
  expect(vibrate).not.toHaveBeenCalled()
})

test('a shell that fails is replaced by the browser', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  window.AndroidBridge = { playNativeSound: fail, performHaptic: fail }
  playFeedback('delete', true)
  expect(startedTones).toHaveBeenCalledTimes(1)
  expect(vibrate).toHaveBeenCalledWith([16])
  expect(warn).toHaveBeenCalledWith('AndroidBridge performHaptic fallback:', expect.any(Error))
})

test('a press of anything pressable is felt, though not twice within a moment', () => {
  vi.useFakeTimers()
  installGlobalFeedback()
  document.body.innerHTML = `
    <button><i id="icon"></i></button> <p id="text">字</p> <div data-no-feedback><a id="quiet"></a></div>`
  expect(press('icon')).toBe(0)
  setHapticEnabled(true)
  setSoundEnabled(false)
  expect(press('icon')).toBe(1)
  // 50 ms after the last felt press is too soon. The refused press does not restart the gap, so 30
  // ms more makes 80 and is felt.
  expect(press('icon', 50)).toBe(1)
  expect(press('icon', 30)).toBe(2)
  expect(press('text')).toBe(2)
  // The link is pressable, but it stands inside an element marked `data-no-feedback`.
  expect(press('quiet')).toBe(2)
  expect(startedTones).not.toHaveBeenCalled()
})
