import { appStorage } from '@/platform/app-storage'
import { syncNativeAuthToken } from '@/platform/bridges'
import { announce } from '@/platform/events'
import { resetRepositorySession } from '@/storage/session'
import { apiFetch } from '../requests/request'
import { clearCloudCredential, EXPIRED_KEY, getAuthToken, storeCloudCredential } from './credentials'
import { dropPrivileges, lockPrivileges } from './privileges'

/** Stores the token of a new login, or signs out. */
export function setAuthToken(token?: string) {
  if (token) {
    if (token !== getAuthToken()) {
      resetRepositorySession()
      lockPrivileges()
    }
    storeCloudCredential(token)
    appStorage.removeItem(EXPIRED_KEY)
  } else {
    clearAuthState()
  }
  syncNativeAuthToken(token ?? '')
}

export function clearAuthState() {
  const wasSignedIn = Boolean(appStorage.getItem('cq_token'))
  resetRepositorySession()
  dropPrivileges()
  clearCloudCredential()
  for (const key of ['cq_user', EXPIRED_KEY, 'cq_last_punch_date', 'cq_continuous_punch_days']) {
    appStorage.removeItem(key)
  }
  if (wasSignedIn) announce('auth:logout')
}

export function logout() {
  // Sent with the token that is about to go. Nobody waits for the answer: without a network one signs out all the same.
  if (getAuthToken()) apiFetch('/api/auth/logout', { method: 'POST', keepalive: true }).catch(() => {})
  setAuthToken()
  announce('auth:logout')
}
