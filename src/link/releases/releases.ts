import { getClientPlatform, getClientVersionCode } from '@/platform/run-mode'
import type { AppVersionRecord, DownloadReport, VersionAnswer } from '@/protocol/releases'
import { resolveServerUrl } from '../requests/addresses'
import { ask } from '../requests/ask'

/** Releases are there for everybody, also where the login has ended. */
const openly = { openly: true }

/** Asks for the newest release, and whether it is an update for this device. */
export async function checkAppVersion(
  current_code = getClientVersionCode(),
  platform = getClientPlatform(),
): Promise<VersionAnswer> {
  const query = { current_code, platform }
  const answer = await ask('GET /api/system/version/check', { query }, '检查版本更新失败', openly)
  return { ...answer, latest_version: answer.latest_version && withAddresses(answer.latest_version) }
}

export async function fetchVersionHistory(platform?: string): Promise<AppVersionRecord[]> {
  const releases = await ask(
    'GET /api/system/version/history',
    { query: { platform } },
    '获取版本历史记录失败',
    openly,
  )
  return releases.map(withAddresses)
}

/** Lets the server count the download, which goes on whatever comes of it. */
export async function trackDownload(body: DownloadReport): Promise<{ status: string }> {
  try {
    return await ask('POST /api/system/version/download-track', { body }, '下载打点失败')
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
