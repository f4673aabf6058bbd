import type { AppVersionRecord, VersionAnswer, VersionQuestion } from '@/protocol/releases'
import type { Database } from '../database/database'

/** Of several releases with one code, the one made for whoever asks comes first. */
const NEWEST_FIRST = 'version_code DESC, platform = @platform DESC, id DESC'

export function checkVersion(database: Database, { current_code, platform }: VersionQuestion): VersionAnswer {
  // What has no package, such as the release that runs here, must not hide one that can be installed.
  const installable = `(@platform <> 'all' AND version_code > @current_code AND download_url <> '')`
  const newest = database.get<AppVersionRecord>(
    `SELECT * FROM releases WHERE is_published AND (platform IN (@platform, 'all') OR @platform = 'all')
     ORDER BY ${installable} DESC, ${NEWEST_FIRST} LIMIT 1`,
    { platform, current_code },
  )
  const isOffered = newest !== undefined && newest.version_code > current_code && newest.download_url !== ''
  return { has_update: isOffered, latest_version: newest ?? null }
}

/** Those of all platforms: some devices run packages that were made for another one. */
export const listReleases = (database: Database, platform = ''): AppVersionRecord[] =>
  database.all(`SELECT * FROM releases WHERE is_published ORDER BY ${NEWEST_FIRST}`, { platform })
