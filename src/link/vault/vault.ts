import { ask } from '../requests/ask'

// The vault belongs to a person, whatever the book. Its token travels with every request by itself.

/** The code of the refusal of a wrong PIN. */
export const WRONG_PIN = 'INVALID_VAULT_PIN'

export const fetchVaultStatus = () => ask('GET /api/v1/portfolio/vault/status', {}, '获取金库状态失败')

export const requestVaultPinSetup = (pin: string, master_password?: string) =>
  ask('POST /api/v1/portfolio/vault/set-pin', { body: { pin, master_password } }, '设置金库PIN码失败')

export const requestVaultPinVerify = (pin: string) =>
  ask('POST /api/v1/portfolio/vault/verify-pin', { body: { pin } }, '验证金库PIN码失败')
