import { AdminBooksQuestion, type AdminBookSummary } from '@/protocol/console/books'
import { CockpitQuestion } from '@/protocol/console/cockpit'
import { listBooks } from '../../books/books'
import type { Database } from '../../database/database'
import type { Household } from '../../household'
import { inTurns } from '../../requests/in-turns'
import { guardPhone } from '../../requests/masks'
import { serve, type App } from '../../requests/serve'
import { describeServer } from './describe-server'
import { readCockpit } from './report'

export function cockpitRoutes(app: App, household: Household) {
  const { database } = household
  serve(
    app,
    'GET /api/admin/cockpit',
    { needs: 'operator', asks: CockpitQuestion },
    async ({ query, isUnlocked }) => {
      const report = await inTurns(readCockpit(database, query, isUnlocked))
      return { data: { ...report, metrics: { ...report.metrics, ...describeServer(app, household) } } }
    },
  )

  serve(
    app,
    'GET /api/admin/books',
    { needs: 'operator', asks: AdminBooksQuestion },
    ({ query: { keyword = '', limit }, isUnlocked }) => {
      const wanted = keyword.trim().toLowerCase()
      // Whoever sees only a part of a phone number must not find the rest by trying.
      const isWanted = ({ name, owner_username, owner_nickname = '' }: AdminBookSummary) =>
        [name, owner_username, owner_nickname].some((text) => text.toLowerCase().includes(wanted))
      return { data: summarizeBooks(database, isUnlocked).filter(isWanted).slice(0, limit) }
    },
  )
}

function summarizeBooks(database: Database, isUnlocked: boolean): AdminBookSummary[] {
  const counts = new Map(
    database
      .all<{ book_id: string; count: number }>(
        `SELECT book_id, count(*) AS count FROM changes INDEXED BY sums_of_days
         WHERE entity_type = 'transaction' AND replaced_by IS NULL AND action <> 'DELETE' GROUP BY book_id`,
      )
      .map(({ book_id, count }) => [book_id, count]),
  )
  return listBooks(database).map(
    ({ id, name, owner_username, owner_nickname, owner_role, member_count }) => ({
      id,
      name,
      owner_username: guardPhone(owner_username, isUnlocked),
      owner_nickname: owner_nickname ?? undefined,
      owner_role,
      tx_count: counts.get(id) ?? 0,
      is_collab: member_count > 1,
      member_count,
    }),
  )
}
