import type { DownloadReport } from '@/protocol/releases'
import type { Database } from '../database/database'

/** A second press on the same button is no second download. */
const ONE_PRESS = 10_000

/** Who downloads: a person who is signed in, else whoever is at that address with that browser. */
interface Downloader {
  userId?: string | undefined
  address: string
}

export function noteDownload(database: Database, report: DownloadReport, { userId, address }: Downloader) {
  const download = {
    user_id: userId ?? null,
    ip_address: address,
    platform: report.platform,
    version_code: report.version_code,
    invite_code: report.invite_code ?? null,
    user_agent: report.user_agent,
    created_at: new Date().toISOString(),
  }
  const isRepeat = database.get(
    `SELECT 1 FROM downloads
     WHERE created_at > @since AND user_id IS @user_id AND ip_address = @ip_address AND user_agent = @user_agent
       AND platform = @platform AND version_code = @version_code`,
    { ...download, since: new Date(Date.now() - ONE_PRESS).toISOString() },
  )
  if (isRepeat) return
  database.run(
    `INSERT INTO downloads (user_id, ip_address, platform, version_code, invite_code, user_agent, created_at)
     VALUES (@user_id, @ip_address, @platform, @version_code, @invite_code, @user_agent, @created_at)`,
    download,
  )
}
