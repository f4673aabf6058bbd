import { appStorage } from '@/platform/app-storage'
import { syncNativeAuthToken } from '@/platform/bridges'
import { announce } from '@/platform/events'
import type { StoredUser } from '@/protocol/people'
import { resetRepositorySession } from '@/storage/session'
import { send } from '../requests/ask'
import {
  clearCloudCredential,
  EXPIRED_KEY,
  getAuthToken,
  markLoginExpired,
  storeCloudCredential,
} from './credentials'
import { noteWhoseLedger } from './held-ledger'
import { dropPrivileges, lockPrivileges } from './privileges'

/** Stores the token of a new login, or signs out. */
export async function setAuthToken(token?: string, user?: StoredUser) {
  noteWhoseLedger()
  if (token) {
    const isNew = token !== getAuthToken()
    await storeCloudCredential(token, user)
    if (isNew) {
      resetRepositorySession()
      lockPrivileges()
    }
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
  endOnServer()
  void setAuthToken()
  announce('auth:logout')
}

/** Ends the login and nothing else: the person stays here, and their ledger open. */
export function endLogin() {
  endOnServer()
  markLoginExpired()
}

/** Sent with the token that is about to go. Nobody waits for the answer: without a network one signs out all the same. */
function endOnServer() {
  if (getAuthToken()) send('POST /api/auth/logout', {}, { keepalive: true }).catch(() => {})
}
