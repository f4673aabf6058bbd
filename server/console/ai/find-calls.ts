/*
 * Searches the calls kept in ai_calls for the operator. One condition, FOUND, serves twice: first
 * for the sums over everything that matches, whose count decides the page, then for the rows of
 * that page, joined with users and providers. Both queries get the same bound values, so sums and
 * rows answer the same question. The sums of usage stand apart from that search and group the last
 * 30 days by provider and status.
 */
import { formatChinaMoment } from '@/ledger/calendar'
import { DAY_MS } from '@/ledger/dates'
import type {
  AIAuditLogRow,
  AIAuditPage,
  AIAuditQuestion,
  AIAuditSummary,
  AIUsageRow,
} from '@/protocol/console/ai'
import type { Database } from '../../database/database'
import { NAME_OF_THE_DELETED, type User } from '../../people/users'
import { guardPhone } from '../../requests/masks'
import { pageOf } from '../../requests/pages'
import { isCalled } from '../people/find-people'

const USUAL_PAGE_SIZE = 15

/**
 * A null capability, status, start or end switches its condition off, and so does an empty
 * keyword. Days are those of UTC+8: a call at 17:00 UTC on 1 May counts as 2 May. The keyword must
 * arrive in lower case, since only the model is lowered here.
 */
const FOUND = `
  SELECT * FROM ai_calls
  WHERE (@capability IS NULL OR capability = @capability) AND (@status IS NULL OR status = @status)
    AND (@start IS NULL OR date(created_at, '+8 hours') >= @start)
    AND (@end IS NULL OR date(created_at, '+8 hours') <= @end)
    AND (@keyword = '' OR instr(lower(model), @keyword) OR user_id IN (SELECT value FROM json_each(@people)))`

/** For itself the server asks nothing but tests. Whoever asked the rest and is not known has been deleted. */
const CALLER = `coalesce(phone, iif(capability = 'connectivity_test', '', '${NAME_OF_THE_DELETED}'))`

/** A page of the calls, the newest first, with sums over all that were found. */
export function findCalls(database: Database, question: AIAuditQuestion, isUnlocked: boolean): AIAuditPage {
  const keyword = question.keyword?.trim().toLowerCase() ?? ''
  // What a user may be found by depends on isUnlocked, so users are matched in code and only their
  // ids enter the query, as a JSON array for json_each.
  const people = database
    .all<User>('SELECT * FROM users')
    .filter((user) => isCalled(user, keyword, isUnlocked))
  const wanted = {
    capability: question.capability ?? null,
    status: question.status ?? null,
    start: question.start_date ?? null,
    end: question.end_date ?? null,
    keyword,
    people: JSON.stringify(people.map(({ id }) => id)),
  }

  // Without GROUP BY there is one row even when nothing matches; the averages are then null and
  // become 0 ms and a success rate of 100. With 2 successes in 3 calls the rate is 66.7.
  const summary = database.get<AIAuditSummary>(
    `SELECT count(*) AS total_calls,
       coalesce(sum(input_tokens + output_tokens), 0) AS total_tokens,
       coalesce(round(avg(latency_ms)), 0) AS avg_latency_ms,
       coalesce(round(avg(status = 'SUCCESS') * 100, 1), 100) AS success_rate,
       count(DISTINCT user_id) AS distinct_users
     FROM (${FOUND})`,
    wanted,
  )!
  // The question is spread last, so a page size that it brings replaces the usual 15.
  const { total, total_pages, page_size, start } = pageOf(summary.total_calls, {
    page_size: USUAL_PAGE_SIZE,
    ...question,
  })
  // The page is cut in the subquery, before the joins, and the outer ORDER BY is needed because a
  // join promises no order. LEFT JOIN keeps calls whose user or provider is gone.
  const items = database.all<AIAuditLogRow>(
    `SELECT call.id, call.created_at, ${CALLER} AS username, coalesce(nickname, '') AS nickname,
       coalesce(role, '') AS user_role, capability, call.model, ai_providers.name AS provider_name, provider_id,
       input_tokens + output_tokens AS total_tokens, input_tokens, output_tokens, latency_ms, call.status, error_family
     FROM (${FOUND} ORDER BY id DESC LIMIT @page_size OFFSET @skipped) AS call
       LEFT JOIN users ON users.id = user_id LEFT JOIN ai_providers ON ai_providers.id = provider_id
     ORDER BY call.id DESC`,
    { ...wanted, page_size, skipped: start },
  )
  return {
    is_masked: !isUnlocked,
    items: items.map((call) => ({
      ...call,
      username: guardPhone(call.username, isUnlocked),
      created_at: formatChinaMoment(call.created_at),
    })),
    total,
    total_pages,
    summary,
  }
}

/** What each provider did over the last 30 days, and how it ended. */
export const sumUsage = (database: Database) =>
  database.all<AIUsageRow>(
    `SELECT provider_id, status, count(*) AS calls, sum(input_tokens + output_tokens) AS total_tokens,
       sum(input_tokens) AS input_tokens, sum(output_tokens) AS output_tokens, round(avg(latency_ms)) AS avg_latency_ms
     FROM ai_calls WHERE created_at >= ? GROUP BY provider_id, status ORDER BY calls DESC`,
    new Date(Date.now() - 30 * DAY_MS).toISOString(),
  )
