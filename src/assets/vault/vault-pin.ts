import { ref, shallowRef } from 'vue'
import { codeOf, Failure, sentenceOf } from '@/base/failure'
import { scopedStorageKey } from '@/link/copies/scoped-keys'
import { isRemoteAuthRequired } from '@/link/login/credentials'
import { LOGIN_ENDED } from '@/link/requests/api-errors'
import { shareInFlight } from '@/link/requests/share-in-flight'
import { fetchVaultStatus, requestVaultPinSetup, requestVaultPinVerify, WRONG_PIN } from '@/link/vault/vault'
import { getUserKey } from '@/platform/app-storage'
import { remember } from '@/platform/remember'
import type { VaultOpened } from '@/protocol/vault'
import { live, tellChange } from '@/storage/live'
import type { VaultLock } from './vault-lock'

/** Marks on the device that the server has a PIN of this person. It is never the PIN itself. */
const markKey = () => scopedStorageKey('cq_vault_pin_hash', false)
const MARK = 'server_secured'

/** The server keeps the PIN and compares it. `forgetPasskeys` is called with each new one, which removes them all. */
export function createVaultPin({ begin, unlockVault }: VaultLock, forgetPasskeys: () => void) {
  const told = shallowRef<{ userKey: string; hasPin: boolean }>()
  /** Undefined until it is known. */
  const pinState = live(() => {
    if (told.value?.userKey === getUserKey()) return told.value.hasPin
    return localStorage.getItem(markKey()) ? true : undefined
  })
  const hasPinSet = live(() => pinState.value === true)
  /** Why a PIN was not taken; empty when it was just wrong. */
  const pinError = ref('')

  async function askForPin() {
    const userKey = getUserKey()
    // Whoever taps the vault at once waits for the question that the page has asked already.
    const { has_pin } = await shareInFlight(`vault of ${userKey}`, fetchVaultStatus)
    if (typeof has_pin === 'boolean' && userKey === getUserKey()) noteHasPin(has_pin)
  }

  function noteHasPin(hasPin: boolean) {
    told.value = { userKey: getUserKey(), hasPin }
    if (hasPin) remember(markKey(), MARK)
    tellChange()
  }

  /** Tells whether there is a PIN, and throws when only the server could tell and doesn't, or wants a new login first. */
  async function knowPin(): Promise<boolean> {
    if (pinState.value === undefined || isRemoteAuthRequired()) {
      await askForPin().catch((error) => {
        if (codeOf(error) === LOGIN_ENDED) throw error
      })
    }
    if (pinState.value === undefined) throw new Failure('金库需要联网才能打开，请检查网络后重试')
    return pinState.value
  }

  const verifyVaultPin = (pin: string) => open(pin, () => requestVaultPinVerify(pin))

  async function setVaultPin(pin: string, masterPassword?: string) {
    const isSet = await open(pin, () => requestVaultPinSetup(pin, masterPassword))
    if (isSet) {
      noteHasPin(true)
      forgetPasskeys()
    } else {
      // Where only the answer was lost, there is a PIN from now on.
      void askForPin().catch(() => {})
    }
    return isSet
  }

  const resetVaultPinWithMasterPassword = (masterPassword: string, pin: string) =>
    setVaultPin(pin, masterPassword)

  async function open(pin: string, ask: () => Promise<VaultOpened>): Promise<boolean> {
    pinError.value = ''
    if (!/^\d{4}$/.test(pin)) return false
    const isWanted = begin()
    try {
      const { success, vault_token } = await ask()
      if (!isWanted() || !success || !vault_token) return false
      unlockVault(vault_token)
      return true
    } catch (error) {
      if (isWanted() && codeOf(error) !== WRONG_PIN) pinError.value = sentenceOf(error)
      return false
    }
  }

  return {
    hasPinSet,
    pinError,
    askForPin,
    knowPin,
    verifyVaultPin,
    setVaultPin,
    resetVaultPinWithMasterPassword,
  }
}
