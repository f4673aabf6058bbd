import { DAY_MS } from '@/ledger/dates'
import type { DownloadReport } from '@/protocol/releases'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'

/** A second press on the same button is no second download. */
const ONE_PRESS = 10_000
/** From one network. Anybody may report downloads, and must not fill the disk with them. */
const MOST_A_DAY = 100
const LONGEST_TEXT = 300

/** Who downloads: a person who is signed in, else whoever is in that network with that browser. */
interface Downloader {
  userId?: string | undefined
  network: string
}

export function noteDownload(database: Database, report: DownloadReport, { userId, network }: Downloader) {
  const download = {
    user_id: userId ?? null,
    ip_address: network,
    platform: report.platform,
    version_code: report.version_code.slice(0, LONGEST_TEXT),
    invite_code: report.invite_code?.slice(0, LONGEST_TEXT) ?? null,
    user_agent: report.user_agent.slice(0, LONGEST_TEXT),
    created_at: new Date().toISOString(),
  }
  const isRepeat = database.get(
    `SELECT 1 FROM downloads
     WHERE created_at > @since AND user_id IS @user_id AND ip_address = @ip_address AND user_agent = @user_agent
       AND platform = @platform AND version_code = @version_code`,
    { ...download, since: new Date(Date.now() - ONE_PRESS).toISOString() },
  )
  if (isRepeat) return
  const { count } = database.get<{ count: number }>(
    'SELECT count(*) AS count FROM downloads WHERE ip_address = ? AND created_at > ?',
    network,
    new Date(Date.now() - DAY_MS).toISOString(),
  )!
  if (count >= MOST_A_DAY) throw new Refusal(429, '今天从这里下载得太多，不再记录')
  database.run(
    `INSERT INTO downloads (user_id, ip_address, platform, version_code, invite_code, user_agent, created_at)
     VALUES (@user_id, @ip_address, @platform, @version_code, @invite_code, @user_agent, @created_at)`,
    download,
  )
}
