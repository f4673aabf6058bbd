/*
 * Lists downloads of the application one page at a time, with figures over all of them. The query
 * goes to `findRows`, which binds the search values, counts what is found and cuts out the page;
 * the rows are then masked and dated for China. The figures come from a second query, which
 * ignores the filter and the search.
 */
import { formatChinaMinute, formatLocalDate } from '@/ledger/calendar'
import type { DownloadLogRow, DownloadsQuestion, DownloadStats, GrowthPage } from '@/protocol/console/growth'
import type { Database } from '../../database/database'
import { guardPhone } from '../../requests/masks'
import { findRows, share } from './find-rows'

/** Whoever has no account. They are told apart by their address and their browser. */
export const VISITOR = '访客'

const FOUND = `
  SELECT downloads.id, platform, version_code, ip_address, user_agent, downloads.created_at,
    coalesce(downloads.invite_code, '') AS invite_code, user_id IS NOT NULL AS is_registered,
    coalesce(phone, '${VISITOR}') AS username, (
      SELECT count(*) FROM downloads AS earlier
      WHERE earlier.id <= downloads.id AND earlier.user_id IS downloads.user_id AND (
        user_id IS NOT NULL
        OR (earlier.ip_address = downloads.ip_address AND earlier.user_agent = downloads.user_agent))
    ) AS download_count
  FROM downloads LEFT JOIN users ON users.id = user_id
  WHERE platform = coalesce(@platform, platform) AND (
    user_id IN (SELECT value FROM json_each(@people))
    OR instr(ip_address, @typed) OR instr(lower(downloads.invite_code), @typed))`

/** Who downloaded the application, and how often by then. */
export function listDownloads(
  database: Database,
  question: DownloadsQuestion,
  isUnlocked: boolean,
): GrowthPage<DownloadLogRow, DownloadStats> {
  const filters = { platform: question.platform ?? null }
  const search = { query: FOUND, newest: 'downloads.id DESC', filters }
  const { rows, ...page } = findRows<DownloadLogRow>(database, search, question, isUnlocked)
  return {
    is_masked: !isUnlocked,
    items: rows.map((row) => ({
      ...row,
      username: guardPhone(row.username, isUnlocked),
      is_registered: Boolean(row.is_registered),
      created_at: formatChinaMinute(row.created_at),
    })),
    ...page,
    stats: readStats(database),
  }
}

/**
 * `count(user_id)` passes over nulls, so it counts downloads with an account: 2 of 4 give `50.0%`.
 * Stored times are moved by eight hours before their date is compared.
 */
function readStats(database: Database): DownloadStats {
  const { registered, ...counts } = database.get<
    Pick<DownloadStats, 'total_pv' | 'unique_uv' | 'today_downloads'> & { registered: number }
  >(
    `SELECT count(*) AS total_pv, count(user_id) AS registered,
       (SELECT count(*) FROM (SELECT DISTINCT ip_address, user_agent FROM downloads)) AS unique_uv,
       count(*) FILTER (WHERE date(created_at, '+8 hours') = ?) AS today_downloads
     FROM downloads`,
    formatLocalDate(),
  )!
  return { ...counts, registered_ratio: share(registered, counts.total_pv) }
}
