import { formatLocalDate } from '@/ledger/calendar'
import type { AppVersionRecord } from '@/protocol/releases'
import { fullTime } from '@/ui/time-ago'

const PLATFORMS: Record<string, string> = {
  android: '🤖 Android',
  harmonyos: '🔴 HarmonyOS',
  'mp-weixin': '🟢 微信小程序',
  miniprogram: '🟢 微信小程序',
  web: '🌐 Web',
}

export const platformText = (platform: string) => PLATFORMS[platform] ?? platform

export interface ReleaseFilters {
  keyword: string
  /** `all` for every platform. */
  platform: string
  status: 'all' | 'published' | 'draft' | 'force'
}

export function filterReleases(
  releases: readonly AppVersionRecord[],
  { keyword, platform, status }: ReleaseFilters,
): AppVersionRecord[] {
  const word = keyword.trim().toLowerCase()
  return releases.filter((release) => {
    const { version_code, version_name, title, release_notes } = release
    const texts = [String(version_code), version_name, title, release_notes, release.platform]
    return (
      texts.some((text) => text.toLowerCase().includes(word)) &&
      (platform === 'all' || release.platform === platform) &&
      hasStatus(release, status)
    )
  })
}

function hasStatus({ is_published, is_force }: AppVersionRecord, status: ReleaseFilters['status']) {
  if (status === 'all') return true
  if (status === 'force') return is_force === 1
  return (is_published === 1) === (status === 'published')
}

/** When it came, by the clock of this device. */
export const formatVersionDate = ({ created_at, release_date }: AppVersionRecord) =>
  fullTime(created_at) || release_date || formatLocalDate()

/** What opens a package from anywhere: the paths of our server begin with its `origin`. Anything but the web is no link. */
export function packageAddress(url: string, origin: string): string {
  if (/^\/(?![/\\])/.test(url)) return new URL(url, origin).href
  return /^https?:\/\/[^/]/i.test(url) ? url : ''
}
