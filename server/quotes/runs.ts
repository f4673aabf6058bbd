import type { CrawlerLogsPage, CrawlerLogsQuestion, CrawlerRunLog } from '@/protocol/console/quotes'
import type { Database } from '../database/database'
import { pageOf } from '../requests/pages'

const USUAL_PAGE_SIZE = 15

/** The newest first. What the family holds is named, and found, only after the unlock. */
export function listRuns(
  database: Database,
  { job_key = '', status, keyword = '', ...asked }: CrawlerLogsQuestion,
  isUnlocked: boolean,
): CrawlerLogsPage {
  const wanted = {
    job_key,
    status: status ?? '',
    keyword: keyword.trim().toLowerCase(),
    isUnlocked: Number(isUnlocked),
  }
  const found = `FROM quote_runs WHERE @job_key IN ('', job_key) AND @status IN ('', status)
    AND instr(lower(concat_ws(' ', job_key, source_name, summary, error_message, iif(@isUnlocked, symbols, ''))), @keyword)`
  const { total } = database.get<{ total: number }>(`SELECT count(*) AS total ${found}`, wanted)!
  const { page, page_size, start } = pageOf(total, { page_size: USUAL_PAGE_SIZE, ...asked })
  const runs = database.all<Omit<CrawlerRunLog, 'items_count'> & { symbols: string }>(
    `SELECT id, job_key, source_name, status, symbols, duration_ms, started_at, summary, error_message ${found}
     ORDER BY id DESC LIMIT @page_size OFFSET @start`,
    { ...wanted, page_size, start },
  )
  return {
    is_masked: !isUnlocked,
    items: runs.map(({ symbols, summary, ...run }) => {
      const names: string[] = JSON.parse(symbols)
      const isNamed = isUnlocked && names.length > 0
      return {
        ...run,
        summary: isNamed ? `${summary}：${names.join('、')}` : summary,
        items_count: names.length,
      }
    }),
    total,
    page,
  }
}
