import { getAuthToken } from '../login/credentials'
import { getAdminPrivilegeToken, getVaultToken } from '../login/privileges'

/** What every request says about the person who sends it. An extra header replaces one of the same name. */
export function buildAuthHeaders(extra?: HeadersInit): Headers {
  const headers = new Headers({ 'X-Hehe-Skin-Schema': '1' })
  const token = getAuthToken()
  const adminToken = getAdminPrivilegeToken()
  const vaultToken = getVaultToken()
  if (token) headers.set('Authorization', `Bearer ${token}`)
  if (adminToken) headers.set('X-Admin-Privilege-Token', adminToken)
  if (vaultToken) headers.set('X-Vault-Token', vaultToken)
  new Headers(extra).forEach((value, name) => headers.set(name, value))
  return headers
}
