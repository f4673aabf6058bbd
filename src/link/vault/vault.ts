import { Failure } from '@/base/failure'
import type { NewPin, PinQuestion, VaultOpened, VaultStatus } from '@/protocol/vault'
import { formatApiError } from '../requests/api-errors'
import { askServer, get, messageOr, post, type ServerRequest } from '../requests/ask-server'
import { apiFetch } from '../requests/request'

// The vault belongs to a person, whatever the book. Its token travels with every request by itself.

export const WRONG_PIN = 'INVALID_VAULT_PIN'

export const fetchVaultStatus = () =>
  ask<VaultStatus>(get('/api/v1/portfolio/vault/status'), '获取金库状态失败')

export const requestVaultPinSetup = (pin: string, master_password?: string) =>
  ask<VaultOpened>(
    post<NewPin>('/api/v1/portfolio/vault/set-pin', { pin, master_password }),
    '设置金库PIN码失败',
  )

/** A wrong PIN throws with the code `WRONG_PIN`. */
export async function requestVaultPinVerify(pin: string): Promise<VaultOpened> {
  const request = post<PinQuestion>('/api/v1/portfolio/vault/verify-pin', { pin })
  return askServer(apiFetch, request, async (reply) => {
    const { detail } =
      (await reply
        .clone()
        .json()
        .catch(() => undefined)) ?? {}
    if (detail?.code === WRONG_PIN) throw new Failure(formatApiError({ detail }), { code: WRONG_PIN })
    return messageOr('验证金库PIN码失败')(reply)
  })
}

const ask = <Answer>(request: ServerRequest, failure: string) =>
  askServer<Answer>(apiFetch, request, messageOr(failure))
