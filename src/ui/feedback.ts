/*
 * Turns a kind of feedback into a sound and a vibration, each behind its own stored switch. Each
 * effect is first offered to the Android shell; the browser's audio or vibration steps in when the
 * shell does not take it, while the success notes sound in either case. Sounds go through `play`,
 * which shares one lazily made audio context and gives up silently when there is none.
 * `installGlobalFeedback` links this to the page: the first touch unlocks audio, and later presses
 * become taps.
 */
import { androidBridge, askShell } from '@/platform/bridges'
import { storedSwitch } from './stored-switch'

export type FeedbackKind = 'tap' | 'tab' | 'delete' | 'success'
export type HapticKind = 'light' | 'medium' | 'heavy' | 'delete' | 'success'

const sound = storedSwitch('cq_sound_enabled', { atFirst: false })
const haptic = storedSwitch('cq_haptic_enabled', { atFirst: false })

/**
 * Frequencies are in hertz, `length` is in seconds and `peak` is a gain. The tap falls from 950 to
 * 280 Hz in 35 ms.
 */
const TAP = { wave: 'sine', from: 950, to: 280, peak: 0.12, length: 0.035 } as const
const DELETE = { wave: 'triangle', from: 520, to: 160, peak: 0.1, length: 0.045 } as const

/** C5, E5, G5 and C6, each beginning before the last one has faded. */
const SUCCESS = [
  { frequency: 523.25, delay: 0, length: 0.12, peak: 0.1 },
  { frequency: 659.25, delay: 0.06, length: 0.14, peak: 0.11 },
  { frequency: 783.99, delay: 0.12, length: 0.16, peak: 0.12 },
  { frequency: 1046.5, delay: 0.18, length: 0.35, peak: 0.15 },
]

/** Milliseconds on, off, on … */
const VIBRATIONS: Record<HapticKind, number[]> = {
  light: [12],
  medium: [24],
  heavy: [38],
  delete: [16],
  success: [15, 45, 25],
}

const PRESSABLE =
  'button, a, [role="button"], .cursor-pointer, input[type="checkbox"], summary, [data-feedback]'
/**
 * A press less than this long after the last one that counted is ignored.
 */
const MIN_GAP_MS = 70

let audioContext: AudioContext | undefined
let isUnlocked = false

/**
 * The functions are taken off their switch and called on their own, so they must not depend on
 * `this`.
 */
export const { isOn: isSoundEnabled, turn: setSoundEnabled } = sound
export const { isOn: isHapticEnabled, turn: setHapticEnabled } = haptic

/** Does what the person has switched on; `force` does it in any case, for a preview. */
export function playFeedback(kind: FeedbackKind = 'tap', force = false) {
  if (kind === 'tap' || kind === 'tab') {
    playTapSound(force)
    triggerHaptic('light', force)
  } else if (kind === 'delete') {
    playDeleteSound(force)
    triggerHaptic('delete', force)
  } else if (kind === 'success') {
    playSuccessSound(force)
    triggerHaptic('success', force)
  }
}

export function playTapSound(force = false) {
  // The order matters: the shell is asked only if sound is wanted, and the drop is played only if
  // the shell did not take the call.
  if ((force || isSoundEnabled()) && !playNativeSound('tap')) playDrop(TAP)
}

export function playDeleteSound(force = false) {
  if ((force || isSoundEnabled()) && !playNativeSound('delete')) playDrop(DELETE)
}

export function playSuccessSound(force = false) {
  if (!force && !isSoundEnabled()) return
  // The answer is ignored on purpose, unlike for the other sounds: the notes are played beside
  // whatever the shell does.
  playNativeSound('success')
  play((context, start) => {
    for (const { frequency, delay, length, peak } of SUCCESS) {
      const { oscillator, gain } = createVoice(context, 'sine')
      const begin = start + delay
      oscillator.frequency.setValueAtTime(frequency, begin)
      // An exponential ramp cannot start from or reach zero, so the note begins and ends at tiny
      // gains. The last note begins 0.18 s after the start, peaks at 0.195, has faded at 0.53 and
      // stops at 0.54.
      gain.setValueAtTime(0.001, begin)
      gain.linearRampToValueAtTime(peak, begin + 0.015)
      gain.exponentialRampToValueAtTime(0.0005, begin + length)
      oscillator.start(begin)
      oscillator.stop(begin + length + 0.01)
    }
  })
}

export function triggerHaptic(kind: HapticKind = 'light', force = false) {
  if (!force && !isHapticEnabled()) return
  const isDone = callShell('performHaptic', kind, 'AndroidBridge performHaptic fallback:')
  // A kind that is not in the table makes no vibration, and `?.` covers browsers without
  // `vibrate`.
  if (!isDone && VIBRATIONS[kind]) askShell(() => navigator.vibrate?.(VIBRATIONS[kind]))
}

export function getAudioContext(): AudioContext | undefined {
  try {
    // Assigned only if the constructor succeeds, so after a failure the next call tries again. The
    // prefixed name serves older Safari.
    audioContext ??= new (window.AudioContext ?? (window as any).webkitAudioContext)()
    // Resuming is only set going here; callers that need a running context must await `resume`
    // themselves.
    if (audioContext.state === 'suspended') audioContext.resume().catch(() => {})
    return audioContext
  } catch {
    return undefined
  }
}

/** Browsers keep a page silent until its first touch; a silent sound played in that touch opens the way. */
export async function unlockAudio() {
  // Once unlocked, not even the context is asked for again.
  const context = isUnlocked ? undefined : getAudioContext()
  if (!context) return
  if (context.state !== 'suspended') {
    isUnlocked = true
    return
  }
  try {
    await context.resume()
    // Reached only if resuming worked; after a rejection the flag stays false.
    isUnlocked = true
    const silence = context.createBufferSource()
    silence.buffer = context.createBuffer(1, 1, 22050)
    silence.connect(context.destination)
    silence.start()
  } catch {
    // The next sound asks again.
  }
}

/** Lets every press of a button or link be felt. */
export function installGlobalFeedback() {
  // One signal holds both listeners, so whichever event comes first removes the two of them and
  // the unlocking runs once.
  const firstTouch = new AbortController()
  for (const event of ['pointerdown', 'touchstart']) {
    const unlock = () => {
      firstTouch.abort()
      void unlockAudio()
    }
    window.addEventListener(event, unlock, { passive: true, signal: firstTouch.signal })
  }

  // Lets the very first press through, whatever the clock says. Each call of the function adds a
  // listener with its own `lastTap`, so install it once.
  let lastTap = -Infinity
  const onPress = (event: Event) => {
    if (!isSoundEnabled() && !isHapticEnabled()) return
    const now = performance.now()
    if (now - lastTap < MIN_GAP_MS) return
    // The target may be an icon or text inside a button, so the nearest pressable ancestor counts.
    const pressed = event.target instanceof Element ? event.target.closest(PRESSABLE) : null
    if (!pressed || pressed.closest('[data-no-feedback]')) return
    // Set only for a press that counts; a press on plain text does not hold back a button pressed
    // right after it.
    lastTap = now
    playFeedback('tap')
  }
  // Listening in the capture phase hears the press even if a handler further down stops it from
  // bubbling.
  document.addEventListener('pointerdown', onPress, { passive: true, capture: true })
}

const playNativeSound = (name: 'tap' | 'delete' | 'success') => callShell('playNativeSound', name)

/** True when the shell has the member and took the call. */
function callShell(member: 'playNativeSound' | 'performHaptic', argument: string, failure?: string) {
  return askShell(() => {
    const bridge = androidBridge()
    if (typeof bridge?.[member] !== 'function') return false
    // Called on the bridge itself, so the member keeps its receiver.
    bridge[member](argument)
    return true
  }, failure)
}

/** One short tone that falls like a drop. */
function playDrop({ wave, from, to, peak, length }: typeof TAP | typeof DELETE) {
  play((context, start) => {
    const { oscillator, gain } = createVoice(context, wave)
    oscillator.frequency.setValueAtTime(from, start)
    // The ramp starts from the value set just before it, so that call has to stay.
    oscillator.frequency.exponentialRampToValueAtTime(to, start + length)
    gain.setValueAtTime(peak, start)
    gain.exponentialRampToValueAtTime(0.001, start + length)
    oscillator.start(start)
    oscillator.stop(start + length + 0.001)
  })
}

async function play(compose: (context: AudioContext, start: number) => void) {
  const context = getAudioContext()
  if (!context) return
  try {
    // The clock of a suspended context stands still, so the start time is read only after
    // resuming.
    if (context.state === 'suspended') await context.resume()
    compose(context, Math.max(context.currentTime, 0.001))
  } catch {
    // A missing sound is no error.
  }
}

function createVoice(context: AudioContext, wave: OscillatorType) {
  const oscillator = context.createOscillator()
  const volume = context.createGain()
  oscillator.type = wave
  // `connect` returns the node it was given, which lets the chain run on to the output. An
  // oscillator can be started only once, hence a new voice for each tone.
  oscillator.connect(volume).connect(context.destination)
  return { oscillator, gain: volume.gain }
}
