/*
 * Lists who came by an invitation code, one page at a time, with figures over all invitations. One
 * subquery joins two kinds of record, accounts opened by a code and downloads by people without an
 * account; both the list and the figures read from it, so they agree on what a record is.
 * `findRows` does the search and the paging, and the rows are then masked, labelled and dated.
 */
import { formatChinaMinute } from '@/ledger/calendar'
import type { GrowthPage, InvitationsQuestion, InviteRecord, InviteStats } from '@/protocol/console/growth'
import type { Database } from '../../database/database'
import { countUsers } from '../../people/users'
import { guardPhone } from '../../requests/masks'
import { VISITOR } from './downloads'
import { findRows, share } from './find-rows'

/** Who opened an account by somebody's code, and the downloads by one of those who had no account. */
const INVITATIONS = `(
  SELECT 'REGISTERED' AS status, id, created_at, invited_by, id AS guest, '' AS ip_address
  FROM people WHERE invited_by IN (SELECT id FROM people)
  UNION ALL
  SELECT 'DOWNLOADED', cast(downloads.id AS TEXT), downloads.created_at, people.id, NULL, ip_address
  FROM downloads JOIN people USING (invite_code) WHERE user_id IS NULL
)`

/**
 * `guest` is null for a download, so such a row shows the visitor's label and its address in place
 * of a nickname and a phone. A search finds a record by either side, inviter or invitee, by the
 * code or by the address.
 */
const FOUND = `
  SELECT found.id, found.status, found.created_at, inviter.invite_code,
    coalesce(inviter.nickname, '') AS inviter_nickname, inviter.phone AS inviter_username,
    iif(guest IS NULL, '${VISITOR}', coalesce(guests.nickname, '')) AS invitee_nickname,
    coalesce(guests.phone, ip_address) AS invitee_username
  FROM ${INVITATIONS} AS found
    JOIN people AS inviter ON inviter.id = found.invited_by LEFT JOIN people AS guests ON guests.id = guest
  WHERE found.status = coalesce(@status, found.status) AND (
    inviter.id IN (SELECT value FROM json_each(@people)) OR guest IN (SELECT value FROM json_each(@people))
    OR instr(lower(inviter.invite_code), @typed) OR instr(ip_address, @typed))`

/**
 * The keys must match the `status` values written in `INVITATIONS`.
 */
const LABELS = { REGISTERED: '已完成注册', DOWNLOADED: '已下载待注册' }

/** Who came by whose code, and how far. Nobody is rewarded for it. */
export function listInvitations(
  database: Database,
  question: InvitationsQuestion,
  isUnlocked: boolean,
): GrowthPage<InviteRecord, InviteStats> {
  // The question says `registered` where the query says `REGISTERED`; null leaves the status open.
  const filters = { status: question.status?.toUpperCase() ?? null }
  // The id settles the order of records with the same time, so that none moves between pages.
  const search = { query: FOUND, newest: 'found.created_at DESC, found.id', filters }
  const { rows, ...page } = findRows<InviteRecord>(database, search, question, isUnlocked)
  return {
    is_masked: !isUnlocked,
    items: rows.map((row) => ({
      ...row,
      inviter_username: guardPhone(row.inviter_username, isUnlocked),
      invitee_username: guardPhone(row.invitee_username, isUnlocked),
      status_label: LABELS[row.status],
      reward_status: '无奖励',
      created_at: formatChinaMinute(row.created_at),
    })),
    ...page,
    stats: readStats(database),
  }
}

/**
 * `downloads` also counts those by people with an account, which are no records, so it can exceed
 * the `DOWNLOADED` ones. The rate is registrations among records: 2 of 3 give `66.7%`.
 */
function readStats(database: Database): InviteStats {
  const { registered, records, downloads } = database.get<
    Record<'registered' | 'records' | 'downloads', number>
  >(
    `SELECT count(*) FILTER (WHERE status = 'REGISTERED') AS registered, count(*) AS records,
       (SELECT count(*) FROM downloads JOIN people USING (invite_code)) AS downloads
     FROM ${INVITATIONS}`,
  )!
  return {
    total_inviters: countUsers(database),
    total_registered: registered,
    total_invite_downloads: downloads,
    conversion_rate: share(registered, records),
  }
}
