import { sentenceOf } from '@/base/failure'
import type { CrawlerRunStatus } from '@/protocol/console/quotes'
import type { Database } from '../database/database'
import { heldSymbols } from '../portfolio/portfolio'
import { keepQuote, type QuoteOfDay } from '../portfolio/quotes'
import type { App } from '../requests/serve'
import { isWebAddress } from '../requests/web-address'
import { askSource } from './ask-source'
import type { QuoteJob } from './jobs'

export interface Run {
  job: QuoteJob
  /** The source that was asked last. */
  address: string | null
  status: CrawlerRunStatus
  quotes: QuoteOfDay[]
  start: number
  end: number
  /** It names nothing that the family holds: operators read it before the unlock. */
  summary: string | null
  /** What went wrong, also where the second source has made up for it. */
  error: string | null
}

/** In the log. A job that runs each minute fills it in a fortnight. */
const RUNS_KEPT = 20_000

export type RunJob = ReturnType<typeof createRunner>

/** Runs jobs as long as the server does. */
export function createRunner(app: App, database: Database) {
  let isOpen = true
  app.addHook('onClose', async () => void (isOpen = false))

  return async (job: QuoteJob): Promise<Run> => {
    const start = Date.now()
    const symbols = heldSymbols(database)
    const { address, quotes, errors } = await askInTurn(job, symbols)
    const run: Run = {
      job,
      address,
      status: quotes ? 'SUCCESS' : 'FAILED',
      quotes: quotes ?? [],
      start,
      end: Date.now(),
      summary: quotes ? summaryOf(symbols.length > 0, errors.length > 0) : null,
      error: errors.join('；') || null,
    }
    if (isOpen) database.transaction(() => keepRun(database, run))
    return run
  }
}

/** The second source is asked only if the first one fails. */
async function askInTurn({ primary_source, backup_source }: QuoteJob, symbols: string[]) {
  const sources: [name: string, address: string | null][] = backup_source
    ? [
        ['主数据源', primary_source],
        ['备用数据源', backup_source],
      ]
    : [['数据源', primary_source]]
  const errors: string[] = []
  for (const [name, address] of sources) {
    try {
      return { address, quotes: await askSource(address, symbols), errors }
    } catch (error) {
      errors.push(name + sentenceOf(error))
    }
  }
  return { address: backup_source ?? primary_source, errors }
}

function summaryOf(isAnythingHeld: boolean, hasSwitched: boolean): string {
  if (!isAnythingHeld) return '还没有人持有需要行情的标的'
  return hasSwitched ? '已改由备用数据源完成快照刷新' : '正常完成快照刷新'
}

function keepRun(database: Database, { job, address, status, quotes, start, end, summary, error }: Run) {
  for (const quote of quotes) keepQuote(database, quote)
  database.run(
    `INSERT INTO quote_runs (job_key, source_name, status, symbols, duration_ms, started_at, summary, error_message)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    job.job_key,
    address && isWebAddress(address) ? new URL(address).host : null,
    status,
    JSON.stringify(quotes.map(({ symbol }) => symbol)),
    end - start,
    new Date(start).toISOString(),
    summary,
    error,
  )
  database.run('UPDATE quote_jobs SET last_run = last_insert_rowid() WHERE job_key = ?', job.job_key)
  // What came last of a job that runs rarely stays.
  database.run(
    `DELETE FROM quote_runs WHERE id <= last_insert_rowid() - ?
       AND id NOT IN (SELECT last_run FROM quote_jobs WHERE last_run IS NOT NULL)`,
    RUNS_KEPT,
  )
}
