/*
 * Leads through the steps of entering a PIN: the mode picks a list of steps, `place` points into
 * it, and the fourth digit submits what was typed. An answer then moves on to the next step, shows
 * a mistake or calls `finish`. While an answer is awaited, `busy` holds back further input, and
 * the identity of `entry` tells whether that answer still concerns anybody.
 */
import { computed, onScopeDispose, ref } from 'vue'
import { sentenceOf } from '@/base/failure'
import { verifyUserPassword } from '@/link/login/sign-in'
import { playDeleteSound, playTapSound, triggerHaptic } from '@/ui/feedback'
import { PIN_TEXTS, type PinMode } from './pin-texts'
import { usePortfolioVault } from './use-portfolio-vault'

const DIGITS = 4
const ERROR_MS = 600

/** What happens between the fingers and the vault. `finish` hears that the PIN was taken. */
export function usePinEntry(firstMode: PinMode, finish: () => void) {
  const vault = usePortfolioVault()
  const mode = ref(firstMode)
  const place = ref(0)
  const digits = ref('')
  const password = ref('')
  const message = ref('')
  /** From the fourth digit to the answer, and as long as a mistake is shown, no key does anything. */
  const busy = ref(false)
  const isShaking = ref(false)

  const texts = computed(() => PIN_TEXTS[mode.value])
  // `place` stays within the list because `goOn` is called only from steps that have a successor;
  // `known` ends the entry in the `verify` mode.
  const step = computed(() => texts.value.steps[place.value]![0])
  const prompt = computed(() => texts.value.steps[place.value]![1])

  // The new PIN from the step `new`, kept for comparison in the step `again`.
  let chosen = ''
  let timer: ReturnType<typeof setTimeout> | undefined
  /** Another one after a turn to the reset, and after leaving: an answer to an earlier one is not for this one. */
  let entry = {}

  onScopeDispose(() => {
    clearTimeout(timer)
    entry = {}
    // Whoever leaves wants no late answer to open the vault.
    if (!vault.isUnlocked.value) vault.lockVault()
  })

  function forget() {
    clearTimeout(timer)
    entry = {}
    mode.value = 'reset'
    place.value = 0
    digits.value = message.value = ''
    // An outdated `wait` returns without touching `busy`, so it has to be released here.
    busy.value = isShaking.value = false
  }

  function press(digit: string) {
    // After the last step has succeeded, `busy` is false while four digits still stand; the length
    // check keeps a fifth out.
    if (busy.value || digits.value.length === DIGITS) return
    digits.value += digit
    playTapSound()
    triggerHaptic('light')
    if (digits.value.length === DIGITS) void submit(digits.value)
  }

  // By default the last digit goes, so 12 becomes 1; `erase(0)` clears them all.
  function erase(from = digits.value.length - 1) {
    if (busy.value || !digits.value) return
    digits.value = digits.value.slice(0, from)
    message.value = ''
    playDeleteSound()
    triggerHaptic('light')
  }

  // A refused PIN leaves `place` where it is, so the same step is asked again. After a failed save
  // that means typing only the repetition, which is still compared with `chosen`.
  async function submit(pin: string) {
    message.value = ''
    if (step.value === 'new') {
      chosen = pin
      goOn()
    } else if (step.value === 'known') {
      if (!(await wait(vault.verifyVaultPin(pin)))) return
      if (mode.value === 'verify') succeed()
      else goOn()
    } else if (pin !== chosen) {
      // Back from `again` to `new`: in `setup` from place 1 to 0. The digits go when the mistake
      // has been shown.
      place.value -= 1
      showError(texts.value.differs)
    } else {
      const isReset = mode.value === 'reset'
      const taken = isReset
        ? vault.resetVaultPinWithMasterPassword(password.value.trim(), pin)
        : vault.setVaultPin(pin)
      if (await wait(taken)) succeed()
    }
  }

  /** Whether the answer was yes, and somebody still waits for it. */
  async function wait(answer: Promise<boolean>, refusal = refusalOfPin): Promise<boolean> {
    const asked = entry
    busy.value = true
    const isTaken = await answer
    // Whoever replaced `entry` now owns `busy` and the message, so both are left alone.
    if (asked !== entry) return false
    busy.value = false
    // The sentence is fetched only now, because the vault sets its error text while it answers.
    if (!isTaken) showError(refusal())
    return isTaken
  }

  const refusalOfPin = () => vault.pinError.value || texts.value[step.value === 'known' ? 'wrong' : 'failed']
  const refusalOfPasskey = () => vault.biometricError.value || '生物识别已取消，请使用 4 位金库 PIN'

  function goOn() {
    place.value += 1
    digits.value = ''
  }

  function showError(text: string) {
    message.value = text
    busy.value = isShaking.value = true
    triggerHaptic('heavy')
    // The digits stay visible for 600 ms and then go; the message remains until something else is
    // submitted or erased.
    timer = setTimeout(() => {
      digits.value = ''
      busy.value = isShaking.value = false
    }, ERROR_MS)
  }

  function succeed() {
    triggerHaptic('heavy')
    finish()
  }

  async function usePasskey() {
    if (busy.value) return
    message.value = ''
    if (await wait(vault.authenticateBiometrics(), refusalOfPasskey)) succeed()
  }

  async function submitPassword() {
    if (busy.value || !password.value.trim()) return
    const asked = entry
    busy.value = true
    message.value = ''
    try {
      await verifyUserPassword(password.value.trim())
      // The password is kept, since the reset sends it again together with the new PIN.
      if (asked === entry) goOn()
    } catch (error) {
      if (asked !== entry) return
      message.value = sentenceOf(error, '主登录密码验证失败')
      triggerHaptic('heavy')
    } finally {
      // This also runs after the early return above, hence the second check.
      if (asked === entry) busy.value = false
    }
  }

  return {
    /** The server is being told a new PIN. */
    isSetting: computed(() => busy.value && step.value === 'again'),
    isUnlocking: computed(() => mode.value === 'verify'),
    hasPasskey: computed(() => vault.isBiometricEnabled.value && vault.isBiometricRegistered.value),
    isAskingPasskey: vault.isBiometricBusy,
    texts,
    step,
    prompt,
    digits,
    password,
    message,
    busy,
    isShaking,
    press,
    erase,
    usePasskey,
    submitPassword,
    forget,
  }
}
