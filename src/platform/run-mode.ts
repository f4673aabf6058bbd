/*
 * Works out from the address, the user agent and the shell's bridges where the page runs, which
 * platform and version it reports, and which header its login carries. What depends on the path is
 * fixed on load; bridges and agent are asked again at each call. Versions come from the shell
 * first, then from storage, then from the build, and what was found is written back for the next
 * time.
 */
import { APP_DEFAULT_VERSION_CODE, APP_DEFAULT_VERSION_NAME } from '@/base/release'
import { androidBridge, askShell, desktopBridge, nativeRuntime } from './bridges'
import { remember } from './remember'

export const IS_ADMIN_CONSOLE = location.pathname === '/admin-console/'
/** Where a skin is tried on, in a frame. */
export const SKIN_PREVIEW_PAGE = '/skin-preview.html'
export const IS_SKIN_PREVIEW = location.pathname === SKIN_PREVIEW_PAGE
/**
 * The entry is the path's second part, 24 to 86 word characters or hyphens; any other path gives
 * the empty string, which the checks below take as no entry.
 */
export const WEB_ENTRY_ID = /^\/ledger\/([\w-]{24,86})\/?$/.exec(location.pathname)?.[1] ?? ''

const VERSION_CODE_KEY = 'cq_client_version_code'
const VERSION_NAME_KEY = 'cq_client_version_name'
const NATIVE_PAGE_SCHEME = 'hehe-app:'
const DESKTOP_AGENT = 'hehedesktop'

const agent = () => navigator.userAgent.toLowerCase()
const nativePlatform = () => askShell(() => nativeRuntime()?.getPlatform?.()) ?? ''
const reportsNative = () => askShell(() => nativeRuntime()?.isNativePlatform?.()) === true

/** Decides where the server is looked for; see `isNativeShell` for what the page can ask of a shell. */
export function isNativeRuntime() {
  return (
    reportsNative() ||
    ['android', 'ios'].includes(nativePlatform()) ||
    Boolean(androidBridge()) ||
    location.protocol === NATIVE_PAGE_SCHEME ||
    (location.hostname === 'localhost' && ['', '80', '443'].includes(location.port))
  )
}

export const isDesktopRuntime = () => location.protocol === 'file:' || agent().includes(DESKTOP_AGENT)

export function isNativeShell() {
  // These two pages stay web pages even where a bridge is present, so this must come before the
  // bridges are asked.
  if (IS_ADMIN_CONSOLE || WEB_ENTRY_ID) return false
  return Boolean(androidBridge()) || reportsNative() || Boolean(desktopBridge())
}

/** The page was put on the home screen or the desktop, and runs there in a window of its own. */
export const isInstalled = () =>
  window.matchMedia('(display-mode: standalone)').matches ||
  (navigator as { standalone?: boolean }).standalone === true

export const isPlainWeb = () => !isNativeRuntime() && !isDesktopRuntime()

export const isHarmonyAgent = () => /harmony|huawei|honor/.test(agent())

/**
 * The order decides: the bridge's own word, then the agent, then the native runtime. An agent with
 * 'huawei' thus yields 'harmonyos' even when the runtime says 'android'.
 */
export function getClientPlatform(): string {
  const reported = askShell(() => {
    const platform = androidBridge()?.getDevicePlatform?.()
    if (platform === 'harmonyos' || platform === 'android') return platform
    return androidBridge()?.isHarmonyOS?.() ? 'harmonyos' : undefined
  }, 'Native bridge platform check failed:')
  if (reported) return reported
  if (isHarmonyAgent() || agent().includes('hisuite')) return 'harmonyos'
  const platform = nativePlatform()
  if (platform === 'ios' || platform === 'android') return platform
  // Native without a usable name falls back to android; this goes before the desktop check, which
  // would otherwise claim such a page when both apply.
  if (isNativeRuntime()) return 'android'
  return isDesktopRuntime() ? 'windows' : 'web'
}

export function getClientVersionCode(): number {
  const reported = askShell(
    () => androidBridge()?.getNativeVersionCode?.(),
    'Get native version code failed:',
  )
  const code = readCode(reported)
  if (code !== undefined) return remember(VERSION_CODE_KEY, code)
  return storedVersionCode() ?? remember(VERSION_CODE_KEY, APP_DEFAULT_VERSION_CODE)
}

export function getClientVersionName(): string {
  const reported = askShell(
    () => androidBridge()?.getNativeVersionName?.()?.trim(),
    'Get native version name failed:',
  )
  if (reported) return remember(VERSION_NAME_KEY, withV(reported))
  // A stored name counts only beside a stored code that is not older than this build. With 351
  // built in, a stored 300 discards its name, too.
  const stored = storedVersionCode() === undefined ? null : localStorage.getItem(VERSION_NAME_KEY)
  return stored?.trim() ? withV(stored) : remember(VERSION_NAME_KEY, APP_DEFAULT_VERSION_NAME)
}

/** Notes the version that the server says this is. */
export function rememberClientVersion(name: string, code: number) {
  // A full or blocked storage costs only the memory of the version; the caller goes on.
  try {
    localStorage.setItem(VERSION_NAME_KEY, name)
    localStorage.setItem(VERSION_CODE_KEY, String(code))
  } catch (error) {
    console.warn('Persist client version failed:', error)
  }
}

/** Tells the server which door a login comes through. */
export function entryHeaders(): Record<string, string> {
  if (IS_ADMIN_CONSOLE) return { 'X-CoinQuill-Admin-Login': '1' }
  if (WEB_ENTRY_ID) return { 'X-CoinQuill-Web-Entry': WEB_ENTRY_ID }
  return {}
}

function storedVersionCode() {
  const code = readCode(localStorage.getItem(VERSION_CODE_KEY))
  return code !== undefined && code >= APP_DEFAULT_VERSION_CODE ? code : undefined
}

function readCode(value: unknown) {
  // Number turns null and blank text into 0, which would pass for a real code, so both are ruled
  // out first.
  if (value === null || value === undefined || String(value).trim() === '') return undefined
  const code = Number(value)
  return Number.isFinite(code) ? code : undefined
}

/**
 * Gives ' 2.1.0 ' as 'v2.1.0' and leaves 'v1.9' as it is.
 */
export function withV(name: string) {
  const trimmed = name.trim()
  return trimmed.startsWith('v') ? trimmed : `v${trimmed}`
}
