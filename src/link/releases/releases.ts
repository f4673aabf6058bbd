import { getClientPlatform, getClientVersionCode } from '@/platform/run-mode'
import type { AppVersionRecord, DownloadReport, VersionAnswer } from '@/protocol/releases'
import { resolveServerUrl, withQuery } from '../requests/addresses'
import { askServer, get, post } from '../requests/ask-server'
import { apiFetch } from '../requests/request'

/** Asks for the newest release, and whether it is an update for this device. */
export async function checkAppVersion(
  current_code = getClientVersionCode(),
  platform = getClientPlatform(),
): Promise<VersionAnswer> {
  const path = withQuery('/api/system/version/check', { current_code, platform })
  const answer = await askServer<VersionAnswer>(apiFetch, get(path), '检查版本更新失败')
  return { ...answer, latest_version: answer.latest_version && withAddresses(answer.latest_version) }
}

export async function fetchVersionHistory(platform?: string): Promise<AppVersionRecord[]> {
  const path = withQuery('/api/system/version/history', { platform })
  const releases = await askServer<AppVersionRecord[]>(apiFetch, get(path), '获取版本历史记录失败')
  return releases.map(withAddresses)
}

/** Lets the server count the download, which goes on whatever comes of it. */
export async function trackDownload(report: DownloadReport): Promise<{ status: string }> {
  try {
    return await askServer(apiFetch, post('/api/system/version/download-track', report), '下载打点失败')
  } catch (error) {
    console.warn('下载打点失败:', error)
    return { status: 'error' }
  }
}

const withAddresses = (release: AppVersionRecord): AppVersionRecord => ({
  ...release,
  download_url: resolveServerUrl(release.download_url),
  backup_download_url: resolveServerUrl(release.backup_download_url),
})
