/*
 * Tests voice input against a fake recogniser and fake timers. Each test runs the composable in an
 * effect scope, as a component would, and drives the latest recogniser by events. They cover
 * settled words, silence, errors and the phone's keyboard hint.
 */
import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { useVoiceInput } from './use-voice-input'

/** A microphone that the test speaks into. */
class Recogniser extends EventTarget {
  static latest: Recogniser
  stop = vi.fn()
  start() {
    // Set on starting, so a test must toggle first and fetch the recogniser afterwards.
    Recogniser.latest = this
    this.tell('start')
  }
  /**
   * `dispatchEvent` runs the listeners at once, so the tests can check without waiting.
   */
  tell = (name: string, details = {}) => this.dispatchEvent(Object.assign(new Event(name), details))
  say(transcript: string, isFinal = true) {
    // Mimics the browser's result: a list of alternatives that carries `isFinal` itself.
    this.tell('result', { resultIndex: 0, results: [Object.assign([{ transcript }], { isFinal })] })
  }
}

const hear = vi.fn()
const focusInput = vi.fn()
/**
 * Renewed for each test, because a stopped scope cannot run anything again.
 */
let screen = effectScope()
const listen = () => screen.run(() => useVoiceInput(hear, focusInput))!

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  // The dialog is shared by all tests, and one left open would give the next a wrong title.
  cancelDialog()
  screen = effectScope()
  vi.stubGlobal('SpeechRecognition', Recogniser)
})

afterEach(() => {
  // Disposes while the stubs and fake timers are still in place.
  screen.stop()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('only settled words are written down, and none after the end', () => {
  const { listening, toggleVoiceInput } = listen()
  toggleVoiceInput()
  expect(listening.value).toBe(true)
  const recogniser = Recogniser.latest
  // Of three utterances only the second counts: the first is not settled, and the third comes
  // after the stop.
  recogniser.say('打', false)
  recogniser.say('打车')
  toggleVoiceInput()
  recogniser.say('太晚了')
  expect(hear.mock.calls).toEqual([['打车']])
  expect([listening.value, recogniser.stop.mock.calls.length]).toEqual([false, 1])
})

test('whoever says nothing is not listened to for long', () => {
  const { listening, toggleVoiceInput } = listen()
  toggleVoiceInput()
  // Exactly the longest silence allowed, with no result to end the wait.
  vi.advanceTimersByTime(10_000)
  expect(listening.value).toBe(false)
})

test.each([
  ['no-speech', undefined],
  ['not-allowed', '麦克风权限提示'],
  ['network', '语音提示'],
])('the error %s is told as "%s"', (error, title) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { listening, toggleVoiceInput } = listen()
  toggleVoiceInput()
  Recogniser.latest.tell('error', { error })
  expect(listening.value).toBe(false)
  // A closed dialog counts as undefined, which is what 'no-speech' expects.
  expect(globalDialog.visible ? globalDialog.title : undefined).toBe(title)
})

test('on a phone the keyboard listens', async () => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Mozilla/5.0 (iPhone)')
  const { listening, showsHint, toggleVoiceInput } = listen()
  toggleVoiceInput()
  // The hint appears only after a tick, so it cannot be checked right after the toggle.
  await vi.waitFor(() => expect(showsHint.value).toBe(true))
  expect(focusInput).toHaveBeenCalledOnce()
  expect(listening.value).toBe(false)
  vi.advanceTimersByTime(6_000)
  expect(showsHint.value).toBe(false)
})
