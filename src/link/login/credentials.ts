import { Failure } from '@/base/failure'
import { appLocked } from '@/platform/app-lock'
import { appStorage, getUserKey, livesInPageOnly, storedUserId } from '@/platform/app-storage'
import { syncNativeAuthToken } from '@/platform/bridges'
import { announce } from '@/platform/events'
import { IS_ADMIN_CONSOLE, WEB_ENTRY_ID } from '@/platform/run-mode'
import type { StoredUser } from '@/protocol/people'
import {
  clearCredentialText,
  hasSecureStore,
  readBrowserStore,
  readCredentialText,
  writeCredentialText,
} from './credential-store'
import { makingRoom } from '../copies/making-room'
import { lockPrivileges } from './privileges'

// Local storage holds an anchor only. The login token stands behind it, in a safer place, together with the anchor
// that it belongs to: after a login elsewhere the two no longer match.
interface CloudCredential {
  anchor: string
  token: string
}

const ANCHOR_PREFIX = 'local-session:'
const LONGEST_TOKEN = 32768
const TOKEN_KEY = 'cq_token'
/** Names the user whose login the server no longer accepts. */
export const EXPIRED_KEY = 'cq_remote_auth_required'

let held: CloudCredential | undefined
let notice = ''

const newAnchor = () => ANCHOR_PREFIX + crypto.randomUUID()
const isUsableToken = (token: unknown) =>
  typeof token === 'string' && token !== '' && token.length <= LONGEST_TOKEN

/** True while a user is signed in on this device, whether or not the server still knows the login. */
export const hasStoredUser = () => storedUserId() !== ''

/** True when the server wants a new login. The ledger on the device stays usable. */
export function isRemoteAuthRequired(): boolean {
  const userId = storedUserId()
  if (!userId) return false
  return appStorage.getItem(EXPIRED_KEY) === userId || !readCloudCredential()
}

/** The token to send, if the login may be used now. */
export function getAuthToken(): string | undefined {
  return appLocked.value || isRemoteAuthRequired() ? undefined : readCloudCredential()
}

export function readCloudCredential(): string | undefined {
  const anchor = appStorage.getItem(TOKEN_KEY)
  if (!anchor) return undefined
  if (held?.anchor === anchor) return held.token
  if (livesInPageOnly) return undefined
  // An older install kept the token itself here; the next start moves it.
  if (!anchor.startsWith(ANCHOR_PREFIX)) return anchor
  try {
    const text = readCredentialText()
    if (!text) {
      notice = '云登录凭据不可用，云连接需重新登录；原账目与待同步操作仍可离线使用。'
      return undefined
    }
    const stored: CloudCredential = JSON.parse(text)
    if (stored.anchor !== anchor || !isUsableToken(stored.token)) return undefined
    held = stored
    notice = ''
    return stored.token
  } catch {
    notice = '系统凭据暂不可读，云端连接已暂停；本机账目仍可离线使用，请重新登录恢复云连接。'
    return undefined
  }
}

/** Signs in with the token: as whoever is signed in here, or as the user given. */
export async function storeCloudCredential(token: string, user?: StoredUser) {
  if (!isUsableToken(token) || token.startsWith(ANCHOR_PREFIX)) throw new Failure('云登录凭据无效')
  const credential = { anchor: newAnchor(), token }
  const stored = await writeCredentialText(JSON.stringify(credential))
  // Without a wait from here on, and never one person's name beside another's login: other pages see each step.
  if (user) {
    if (String(user.id) !== storedUserId()) appStorage.removeItem(TOKEN_KEY)
    makingRoom(() => appStorage.setItem('cq_user', JSON.stringify(user)))
  }
  makingRoom(() => appStorage.setItem(TOKEN_KEY, credential.anchor))
  held = credential
  if (WEB_ENTRY_ID) notice = 'Web 登录仅在当前页面有效。重新打开页面时请重新登录。'
  else if (stored) notice = ''
  else notice = '凭据未能保存到安全存储，仅本次运行可连接云端；下次请重新登录。原账目不受影响。'
}

export function clearCloudCredential() {
  clearCredentialText()
  appStorage.removeItem(TOKEN_KEY)
  held = undefined
}

/** Goes on with the login that an earlier run or another page has left in the browser's secure store. */
export async function takeUpLogin() {
  if (livesInPageOnly || !hasStoredUser() || readCloudCredential()) return
  await readBrowserStore()
  if (readCloudCredential()) announce('auth:login', { user_id: getUserKey() })
}

/** For the page that comes after this one in its tab: Safari can lose what the tab has stored. */
export function passLoginOn() {
  if (held && !livesInPageOnly && !readCredentialText()) void writeCredentialText(JSON.stringify(held))
}

/** Tells the security settings how the login is kept, or what went wrong with it. */
export function credentialStorageNotice(): string {
  if (notice) return notice
  return hasSecureStore()
    ? '云登录凭据使用系统密钥保护；系统密钥失效时需重新登录，原账目和待同步队列仍保留。'
    : '浏览器云登录凭据仅保留在当前标签页会话。关闭会话后可能需重新连接云端，离线账本仍可使用；会话存储不是加密保险箱。'
}

/** Notes that the server no longer accepts the login. Only a new login or a sign-out lifts the mark. */
export function markLoginExpired() {
  appStorage.setItem(EXPIRED_KEY, storedUserId())
  syncNativeAuthToken('')
  lockPrivileges()
  announce('auth:remote-expired')
  if (IS_ADMIN_CONSOLE) announce('auth:unauthorized')
}

/** At start: moves a token that an older install left in local storage behind an anchor. */
export async function migrateStoredToken() {
  const token = appStorage.getItem(TOKEN_KEY)
  if (!token || token.startsWith(ANCHOR_PREFIX)) return
  try {
    await storeCloudCredential(token)
  } catch {
    notice = '凭据迁移未完成，请保留应用数据并重试；原账目未改变。'
  }
}
