import { Failure } from '@/base/failure'
import type {
  PasskeyAssertion,
  PasskeyOptions,
  PasskeyRegistered,
  PasskeyRegistration,
  PasskeyStatus,
  VaultOpened,
} from '@/protocol/vault'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { getVaultToken } from '../login/privileges'
import { askServer, get, messageOr, post, type ServerRequest } from '../requests/ask-server'
import { apiFetch } from '../requests/request'

// A passkey is registered with an open vault, and opens it afterwards. Each takes two steps: what has to be signed, and
// the signature.

export const fetchVaultWebauthnStatus = () => ask<PasskeyStatus>(get(pathOf('status')))

export const beginVaultDeviceRegistration = () =>
  askWithVault<PasskeyOptions<PublicKeyCredentialCreationOptionsJSON>>(
    post(pathOf('registration/options'), {}),
  )

export const finishVaultDeviceRegistration = (answer: PasskeyRegistration) =>
  askWithVault<PasskeyRegistered>(post(pathOf('registration/verify'), answer))

export const beginVaultDeviceAuthentication = () =>
  ask<PasskeyOptions<PublicKeyCredentialRequestOptionsJSON>>(post(pathOf('authentication/options'), {}))

export const finishVaultDeviceAuthentication = (answer: PasskeyAssertion) =>
  ask<VaultOpened>(post(pathOf('authentication/verify'), answer))

const pathOf = (step: string) => `/api/v1/portfolio/vault/webauthn/${step}`

async function askWithVault<Answer>(request: ServerRequest): Promise<Answer> {
  if (!getVaultToken()) throw new Failure('请先使用 PIN 解锁金库后添加设备')
  return ask(request)
}

/** The answer is for the person who asked, whatever their book is by then. */
async function ask<Answer>(request: ServerRequest): Promise<Answer> {
  const identity = captureIdentity()
  const answer = await askServer<Answer>(apiFetch, request, messageOr('设备验证失败，请使用 PIN 解锁'))
  if (!isIdentityCurrent(identity, false)) throw new Failure('账号已切换，设备验证结果已忽略')
  return answer
}
