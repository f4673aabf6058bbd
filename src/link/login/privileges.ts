import { appStorage, getUserKey } from '@/platform/app-storage'
import { announce } from '@/platform/events'
import { IS_ADMIN_CONSOLE } from '@/platform/run-mode'

// Two short-lived rights that stand beside the login: to see the investment vault, and to see private data in the
// operators' console.

const ADMIN_KEY = 'cq_admin_privilege_token'

let vault: { token: string; login: string } | undefined
let adminToken = ''

/** Names the login that a vault token belongs to: its anchor is new with every login. */
const currentLogin = () => JSON.stringify([getUserKey(), appStorage.getItem('cq_token')])

export function getVaultToken(): string | undefined {
  removeStoredVaultTokens()
  if (vault?.login !== currentLogin()) vault = undefined
  return vault?.token
}

export function setVaultToken(token?: string) {
  removeStoredVaultTokens()
  vault = token ? { token, login: currentLogin() } : undefined
}

export function getAdminPrivilegeToken(): string {
  return IS_ADMIN_CONSOLE ? adminToken : (sessionStorage.getItem(ADMIN_KEY) ?? '')
}

export function setAdminPrivilegeToken(token = '') {
  const former = getAdminPrivilegeToken()
  if (IS_ADMIN_CONSOLE) adminToken = token
  else if (token) sessionStorage.setItem(ADMIN_KEY, token)
  else sessionStorage.removeItem(ADMIN_KEY)
  if (token !== former) announce('admin:privacy-changed')
}

export function dropPrivileges() {
  setVaultToken()
  setAdminPrivilegeToken()
}

/** Takes both rights away and tells the screens that show what they opened. */
export function lockPrivileges() {
  dropPrivileges()
  announce('cq:vault-locked')
}

/** Earlier versions kept the vault token in the browser's storage. */
function removeStoredVaultTokens() {
  for (const key of ['cq_vault_token', 'cq_vault_token_user']) sessionStorage.removeItem(key)
  for (const key of ['cq_vault_token', 'cq_vault_token_exp']) localStorage.removeItem(key)
}
