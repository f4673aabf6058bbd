import { Failure } from '@/base/failure'
import type { PasskeyAssertion, PasskeyRegistration } from '@/protocol/vault'
import { getVaultToken } from '../login/privileges'
import { ask } from '../requests/ask'

// A passkey is registered with an open vault, and opens it afterwards. Each takes two steps: what has to be signed, and
// the signature.

const FAILED = '设备验证失败，请使用 PIN 解锁'

/** The answer is for the person who asked, whatever their book is by then. */
const ONLY_FOR_ASKER = { switched: '账号已切换，设备验证结果已忽略' }

export const fetchVaultWebauthnStatus = () =>
  ask('GET /api/v1/portfolio/vault/webauthn/status', {}, FAILED, ONLY_FOR_ASKER)

export async function beginVaultDeviceRegistration() {
  assertVaultOpen()
  return ask('POST /api/v1/portfolio/vault/webauthn/registration/options', {}, FAILED, ONLY_FOR_ASKER)
}

export async function finishVaultDeviceRegistration(body: PasskeyRegistration) {
  assertVaultOpen()
  return ask('POST /api/v1/portfolio/vault/webauthn/registration/verify', { body }, FAILED, ONLY_FOR_ASKER)
}

export const beginVaultDeviceAuthentication = () =>
  ask('POST /api/v1/portfolio/vault/webauthn/authentication/options', {}, FAILED, ONLY_FOR_ASKER)

export const finishVaultDeviceAuthentication = (body: PasskeyAssertion) =>
  ask('POST /api/v1/portfolio/vault/webauthn/authentication/verify', { body }, FAILED, ONLY_FOR_ASKER)

function assertVaultOpen() {
  if (!getVaultToken()) throw new Failure('请先使用 PIN 解锁金库后添加设备')
}
