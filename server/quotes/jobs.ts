import { formatLocalDate } from '@/ledger/calendar'
import type {
  CrawlerDashboard,
  CrawlerJobChange,
  CrawlerJobConfig,
  NewCrawlerJob,
} from '@/protocol/console/quotes'
import type { Database } from '../database/database'
import { guardAddress } from '../requests/masks'
import { Refusal } from '../requests/refusal'
import { matchesCron, readCron } from './cron'

export interface QuoteJob {
  job_key: string
  job_name: string
  interval_minutes: number
  cron_expr: string | null
  primary_source: string | null
  backup_source: string | null
  is_active: 0 | 1
  is_preset: 0 | 1
  /** The last minute in which it was due, counted from 1970. */
  due_minute: number | null
}

const MINUTE = 60_000

/**
 * Whether the schedule runs a job in this minute: its interval has passed, and its cron expression, if it has one, matches.
 * Runs that somebody started by hand put nothing off.
 */
export function isDue(job: Pick<QuoteJob, 'interval_minutes' | 'cron_expr' | 'due_minute'>, now: number) {
  const { interval_minutes, cron_expr, due_minute } = job
  // Either way: the clock may have been set back.
  const passed = due_minute === null ? Infinity : Math.abs(minuteOf(now) - due_minute)
  return passed >= interval_minutes && (!cron_expr || matchesCron(cron_expr, now))
}

const minuteOf = (time: number) => Math.floor(time / MINUTE)

/** Gives each job once for the minute in which it is due. */
export function takeDueJobs(database: Database, now = Date.now()): QuoteJob[] {
  const due = listJobs(database).filter((job) => job.is_active && isDue(job, now))
  for (const { job_key } of due) {
    database.run('UPDATE quote_jobs SET due_minute = ? WHERE job_key = ?', minuteOf(now), job_key)
  }
  return due
}

export const listJobs = (database: Database) =>
  database.all<QuoteJob>('SELECT * FROM quote_jobs ORDER BY rowid')

export function findJob(database: Database, key: string): QuoteJob {
  const job = database.get<QuoteJob>('SELECT * FROM quote_jobs WHERE job_key = ?', key)
  if (!job) throw new Refusal(404, '这个行情任务已不存在，请刷新后再试')
  return job
}

export function addJob(database: Database, { job_key, is_enabled, ...job }: NewCrawlerJob) {
  if (listJobs(database).some((other) => other.job_key === job_key)) {
    throw new Refusal(409, `任务标识 ${job_key} 已被使用`)
  }
  database.run(
    `INSERT INTO quote_jobs (job_key, job_name, interval_minutes, cron_expr, primary_source, backup_source, is_active)
     VALUES (@job_key, @job_name, @interval_minutes, @cron_expr, @primary_source, @backup_source, @is_active)`,
    { job_key, is_active: Number(is_enabled), ...readSettings(job) },
  )
}

/** What has changed may make it due at once. */
export function changeJob(database: Database, { job_key }: QuoteJob, change: CrawlerJobChange) {
  database.run(
    `UPDATE quote_jobs SET job_name = @job_name, interval_minutes = @interval_minutes, cron_expr = @cron_expr,
       primary_source = @primary_source, backup_source = @backup_source, due_minute = NULL WHERE job_key = @job_key`,
    { job_key, ...readSettings(change) },
  )
}

const trimmed = (text?: string) => text?.trim() || null

function readSettings({ job_name, interval_minutes, ...texts }: CrawlerJobChange) {
  const cron_expr = trimmed(texts.cron_expr)
  if (cron_expr && !readCron(cron_expr)) {
    throw new Refusal(422, 'Cron 表达式无效，应为「分 时 日 月 周」五段，例如 */30 9-15 * * 1-5')
  }
  return {
    job_name: job_name.trim(),
    interval_minutes,
    cron_expr,
    primary_source: trimmed(texts.primary_source),
    backup_source: trimmed(texts.backup_source),
  }
}

export function removeJob(database: Database, { job_key, is_preset }: QuoteJob) {
  if (is_preset) throw new Refusal(403, '系统核心预设数据源受保护，禁止删除')
  database.run('DELETE FROM quote_jobs WHERE job_key = ?', job_key)
}

/** Gives whether it runs from now on. */
export function toggleJob(database: Database, { job_key, is_active }: QuoteJob): boolean {
  database.run('UPDATE quote_jobs SET is_active = ? WHERE job_key = ?', 1 - is_active, job_key)
  return !is_active
}

export function describeJobs(database: Database, isUnlocked: boolean): CrawlerDashboard {
  const configs = database
    .all<Omit<CrawlerJobConfig, 'is_active'> & { is_active: 0 | 1 }>(
      `SELECT quote_jobs.job_key, job_name, interval_minutes, cron_expr, primary_source, backup_source, is_active,
         is_preset, status AS last_status, started_at AS last_run_at, duration_ms AS last_duration_ms
       FROM quote_jobs LEFT JOIN quote_runs ON id = last_run ORDER BY quote_jobs.rowid`,
    )
    .map((job) => ({
      ...job,
      primary_source: job.primary_source && guardAddress(job.primary_source, isUnlocked),
      backup_source: job.backup_source && guardAddress(job.backup_source, isUnlocked),
      is_active: job.is_active === 1,
    }))
  const { runs, good, snapshots } = database.get<{ runs: number; good: number; snapshots: number }>(
    `SELECT count(*) AS runs, count(*) FILTER (WHERE status = 'SUCCESS') AS good,
       (SELECT count(*) FROM quotes) AS snapshots
     FROM quote_runs WHERE started_at >= ?`,
    new Date(`${formatLocalDate()}T00:00+08:00`).toISOString(),
  )!
  return {
    is_masked: !isUnlocked,
    configs,
    stats: {
      active_jobs: configs.filter(({ is_active }) => is_active).length,
      today_runs: runs,
      success_rate: runs ? `${((good / runs) * 100).toFixed(1)}%` : undefined,
      total_snapshots: snapshots,
    },
  }
}
