import { Failure } from '@/base/failure'
import { getUserKey, livesInPageOnly } from '@/platform/app-storage'
import { announce } from '@/platform/events'
import type { LoginResponse, StoredUser } from '@/protocol/people'
import { purgeLegacyVaultCaches } from '@/storage/store/legacy-vault-caches'
import { ensureRepositoryReady } from '@/storage/session'
import { loadBookList } from '../books/books'
import { keepMonth } from '../records/kept-month'
import { setAuthToken } from './change-login'
import { noteVisitor } from './visitors'

/** Signs the user of a login reply in on this device. Without a network for the rest, the login stands all the same. */
export async function completeLogin({ token, user, message }: LoginResponse) {
  if (!token || !user) throw new Failure(message || '登录响应数据异常，未获取到有效用户信息')
  // Whoever signs in again sees it until their ledger has been read anew.
  keepMonth()
  await noteVisitor(String(user.id))
  await setAuthToken(token, user)
  if (!livesInPageOnly) rememberAccount(user)
  await purgeLegacyVaultCaches().catch((error) => console.warn('[Auth] 旧金库缓存清理失败:', error))
  try {
    await ensureRepositoryReady()
    await loadBookList()
  } catch (error) {
    console.warn('[Auth] 本地账本尚未就绪:', error)
  }
  announce('auth:login', { user_id: getUserKey() })
}

/** The login screen offers the last account again. */
function rememberAccount({ username, phone }: StoredUser) {
  const account = (username || phone)?.trim()
  if (account) localStorage.setItem('cq_last_phone', account)
  else localStorage.removeItem('cq_last_phone')
}
