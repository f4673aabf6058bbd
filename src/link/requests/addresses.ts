import { desktopBridge } from '@/platform/bridges'
import { IS_ADMIN_CONSOLE, WEB_ENTRY_ID, isDesktopRuntime, isNativeRuntime } from '@/platform/run-mode'

const DESKTOP_SERVICE = 'coinquill-api://local'
const LOOPBACK = /localhost|127\.0\.0\.1/

const isWebPage = /^https?:$/.test(location.protocol)
const DEFAULT_BASE = withoutSlash(
  localStorage.getItem('cq_api_base_url') || (isWebPage ? location.origin : 'http://127.0.0.1:8008'),
)
const PAGE_BASE = isWebPage && !LOOPBACK.test(location.hostname) ? location.origin : DEFAULT_BASE

/** The server's address without a trailing slash; empty when paths of the page's own origin will do. */
export function getApiBase(): string {
  if (IS_ADMIN_CONSOLE || WEB_ENTRY_ID) return location.origin
  if (desktopBridge()?.apiBaseUrl === DESKTOP_SERVICE) return DESKTOP_SERVICE
  const chosen = localStorage.getItem('cq_server_api_url')?.trim()
  if (chosen) {
    // On a phone the loopback address is the phone itself.
    if (!isNativeRuntime() || !LOOPBACK.test(chosen)) return withoutSlash(chosen)
    console.warn('[API] 检测到原生移动端配置了无效的本地地址，已自动回退至线上服务:', chosen)
  }
  return isWebPage && !isNativeRuntime() && !isDesktopRuntime() ? '' : PAGE_BASE
}

export const apiUrl = (path: string) => getApiBase() + (path.startsWith('/') ? path : `/${path}`)

/** Makes an address that the server handed out (a download, a link in a notice) usable on this device. */
export function resolveServerUrl(url?: string | null): string {
  const address = url?.trim() ?? ''
  const base = getApiBase() || DEFAULT_BASE
  if (address.startsWith('/')) return base + address
  return address.replace(/^https?:\/\/localhost(:\d+)?/, base)
}

/** Whether other devices can't open an address. */
export const isOnlyHere = (address: string) =>
  !/^https?:/.test(address) || LOOPBACK.test(new URL(address).hostname)

/** Adds the values that there are to a path as its query. */
export function withQuery<Query extends Record<string, string | number | undefined>>(
  path: string,
  values: Query,
): string {
  const query = Object.entries(values)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${name}=${encodeURIComponent(value!)}`)
  return query.length ? path + (path.includes('?') ? '&' : '?') + query.join('&') : path
}

function withoutSlash(address: string) {
  return address.replace(/\/+$/, '')
}
