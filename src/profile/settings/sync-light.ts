import type { SyncState } from '@/link/sync/sync-status'
import type { SettingsValue } from './settings-rows'

/** How the device stands to the server, in a word and a colour. */
export function syncLightOf(status: { state: SyncState; isOnline: boolean; waiting: number }): SettingsValue {
  if (!status.isOnline) return { label: '离线保护', dot: 'bg-amber-500' }
  if (status.state === 'auth-required') return { label: '需登录', dot: 'bg-amber-500' }
  if (status.state === 'syncing') return { label: '正在同步...', dot: 'animate-pulse bg-sky-500' }
  if (status.waiting) return { label: `待同步 (${status.waiting})`, dot: 'bg-blue-600' }
  return { label: '在线互通', dot: 'bg-gain' }
}
