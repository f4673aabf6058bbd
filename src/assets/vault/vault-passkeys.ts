/*
 * Registers passkeys and opens the vault with them, and keeps two facts apart: whether this device
 * wants to use them, and whether the server knows one. Both ceremonies run inside `hold`: the
 * server sets a challenge, the browser has the authenticator answer it, and the server judges the
 * answer. Each wait passes through `current`, which ends the ceremony once it is no longer wanted.
 * Failures come back as `false`, usually with a sentence in `biometricError`.
 */
import { ref, shallowRef, watch } from 'vue'
import { Failure, sentenceOf } from '@/base/failure'
import { scopedStorageKey } from '@/link/copies/scoped-keys'
import {
  beginVaultDeviceAuthentication,
  beginVaultDeviceRegistration,
  fetchVaultWebauthnStatus,
  finishVaultDeviceAuthentication,
  finishVaultDeviceRegistration,
} from '@/link/vault/passkeys'
import { getUserKey } from '@/platform/app-storage'
import { live } from '@/storage/live'
import { storedSwitch } from '@/ui/stored-switch'
import {
  decodePasskeyCreationOptions,
  decodePasskeyRequestOptions,
  encodeAssertion,
  encodeNewPasskey,
} from './passkey-json'
import type { VaultLock } from './vault-lock'

const usage = storedSwitch(() => scopedStorageKey('cq_vault_bio_enabled', false), { inWords: true })

const NOT_HERE = '当前环境不支持安全通行密钥，请使用金库 PIN'

/** Hands an answer on, unless the vault was locked meanwhile: then the ceremony ends there. */
type Current = <T>(answer: Promise<T>) => Promise<T>

/** A fingerprint, a face or the device's own PIN in place of that of the vault. */
export function createVaultPasskeys({ isUnlocked, vaultGeneration, begin, unlockVault }: VaultLock) {
  const isBiometricEnabled = live(usage.isOn)
  // Empty until the server has been asked. The user key ties the answer to one person, so for the
  // next one it counts as not registered.
  const told = shallowRef<{ userKey: string; isRegistered: boolean }>()
  const isBiometricRegistered = live(() => told.value?.userKey === getUserKey() && told.value.isRegistered)
  const isBiometricBusy = ref(false)
  const biometricError = ref('')
  let ceremony: AbortController | undefined

  // `sync` makes the abort happen within the lock itself; by default the watcher would run only
  // later.
  watch(vaultGeneration, cancel, { flush: 'sync' })

  async function askForPasskeys() {
    const userKey = getUserKey()
    const status = await fetchVaultWebauthnStatus().catch(() => undefined)
    // An answer that arrives after a change of person is dropped. A failed request counts as not
    // registered.
    if (userKey === getUserKey()) noteRegistered(Boolean(status?.configured && status.registered))
  }

  function noteRegistered(isRegistered: boolean) {
    told.value = { userKey: getUserKey(), isRegistered }
  }

  /** The server has removed all passkeys together with the former PIN. */
  function forgetPasskeys() {
    noteRegistered(false)
    usage.turn(false)
  }

  async function registerBiometrics(): Promise<boolean> {
    if (!isUnlocked.value || isBiometricBusy.value) {
      biometricError.value = '请先用 PIN 解锁金库，再注册生物识别'
      return false
    }
    const cancelled = '生物识别已取消或超时，可继续使用 PIN'
    return hold({ cancelled, failed: '注册失败，请使用 PIN 后重试' }, async (current, signal) => {
      // `challenge_id` travels back with the credential, so the server can tell which challenge
      // was answered.
      const { challenge_id, publicKey } = await current(beginVaultDeviceRegistration())
      // The signal lets `cancel` close the browser's prompt while somebody is still looking at it.
      const options = { publicKey: decodePasskeyCreationOptions(publicKey), signal }
      const credential = await current(navigator.credentials.create(options))
      if (!credential) return false
      const answer = { challenge_id, credential: encodeNewPasskey(credential as PublicKeyCredential) }
      const { success, registered } = await current(finishVaultDeviceRegistration(answer))
      noteRegistered(success && registered)
      return success && registered
    })
  }

  async function authenticateBiometrics(): Promise<boolean> {
    // Ends without a new message, and the caller can go on to the PIN.
    if (!isBiometricEnabled.value || isBiometricBusy.value) return false
    const cancelled = '生物识别已取消或超时，请使用 PIN'
    return hold({ cancelled, failed: '生物识别验证失败，请使用 PIN' }, async (current, signal) => {
      const { challenge_id, publicKey } = await current(beginVaultDeviceAuthentication())
      const options = { publicKey: decodePasskeyRequestOptions(publicKey), signal }
      const credential = await current(navigator.credentials.get(options))
      if (!credential) return false
      const answer = { challenge_id, credential: encodeAssertion(credential as PublicKeyCredential) }
      const { success, vault_token } = await current(finishVaultDeviceAuthentication(answer))
      if (success && vault_token) unlockVault(vault_token)
      // Success without a token opens nothing and therefore counts as a refusal.
      return Boolean(success && vault_token)
    })
  }

  /** One ceremony at a time. A lock cancels it and leaves no word about it. */
  async function hold(
    { cancelled, failed }: { cancelled: string; failed: string },
    work: (current: Current, signal: AbortSignal) => Promise<boolean>,
  ): Promise<boolean> {
    // After a `cancel`, a new ceremony may start while this one still waits. `own` lets the older
    // one recognise at its end that the field is no longer its own.
    const own = (ceremony = new AbortController())
    const isWanted = begin()
    isBiometricBusy.value = true
    biometricError.value = ''
    try {
      // Browsers offer passkeys only in secure contexts. Thrown inside the `try`, this takes the
      // same way to `biometricError` as the other failures.
      if (!isSecureContext || !('PublicKeyCredential' in window) || !navigator.credentials) {
        throw new Failure(NOT_HERE)
      }
      return await work(async (answer) => {
        const value = await answer
        // The signal reaches only the browser's prompt, so answers from the server are checked
        // here as well.
        if (!isWanted() || own.signal.aborted) throw new DOMException('', 'AbortError')
        return value
      }, own.signal)
    } catch (error) {
      // Browsers report a refusal or a timeout as `NotAllowedError`; `AbortError` comes from
      // `cancel` or from the check above.
      const isCancelled =
        error instanceof DOMException && ['NotAllowedError', 'AbortError'].includes(error.name)
      // After a lock the error stays empty. Switching passkeys off during a ceremony does not
      // lock, so there the text for cancelling appears.
      if (isWanted()) biometricError.value = isCancelled ? cancelled : sentenceOf(error, failed)
      return false
    } finally {
      // Without the comparison, a ceremony that ends late would abort its successor.
      if (ceremony === own) cancel()
    }
  }

  function cancel() {
    const former = ceremony
    // Cleared before the abort, so whatever that sets off finds no ceremony under way.
    ceremony = undefined
    isBiometricBusy.value = false
    former?.abort()
  }

  /** Switching it off removes nothing at the server: it can be switched on again without a ceremony. */
  async function setBiometricEnabled(on: boolean): Promise<boolean> {
    const isWanted = begin()
    // With a passkey already registered, no ceremony is needed and the switch simply turns.
    if (on && !isBiometricRegistered.value && !(await registerBiometrics())) {
      // Where only the answer was lost, it is registered, and the device makes no second one.
      void askForPasskeys()
      return false
    }
    // A lock or another login during the registration leaves the switch as it was.
    if (!isWanted()) return false
    if (!on) cancel()
    usage.turn(on)
    return true
  }

  return {
    isBiometricEnabled,
    isBiometricRegistered,
    isBiometricBusy,
    biometricError,
    askForPasskeys,
    forgetPasskeys,
    registerBiometrics,
    authenticateBiometrics,
    setBiometricEnabled,
  }
}
