import { Type, type Static } from 'typebox'

const Minutes = Type.Integer({ minimum: 1, maximum: 1440, otherwise: '抓取间隔可填 1–1440 分钟' })
const Words = Type.Optional(Type.String({ maxLength: 500, otherwise: '每一项最长 500 个字符' }))

/** What can be changed about a job. A text that is absent is cleared. */
const changeable = {
  job_name: Type.String({ pattern: '\\S', maxLength: 100, otherwise: '请填写任务名称，最长 100 个字符' }),
  interval_minutes: Minutes,
  /** Five fields, by the clock of UTC+8. */
  cron_expr: Words,
  /** The address of a service that tells quotes. */
  primary_source: Words,
  /** Another one, for when the first fails. */
  backup_source: Words,
}

export type CrawlerJobChange = Static<typeof CrawlerJobChange>
export const CrawlerJobChange = Type.Object(changeable)

export type NewCrawlerJob = Static<typeof NewCrawlerJob>
export const NewCrawlerJob = Type.Object({
  ...changeable,
  /** `all` stands for every job. */
  job_key: Type.String({
    pattern: '^(?!all$)\\w{1,50}$',
    otherwise: '任务标识只能用英文字母、数字和下划线，也不能是 all',
  }),
  is_enabled: Type.Boolean(),
})

export interface CrawlerJobConfig {
  job_key: string
  job_name: string
  interval_minutes: number
  cron_expr: string | null
  primary_source: string | null
  backup_source: string | null
  is_active: boolean
  /** 1 for those that came with the server. */
  is_preset: 0 | 1
  /** Nothing before the first run. */
  last_status: CrawlerRunStatus | null
  last_run_at: string | null
  last_duration_ms: number | null
}

export interface CrawlerDashboard {
  /** Of the addresses of the sources only the hosts are told. */
  is_masked: boolean
  configs: CrawlerJobConfig[]
  stats: {
    active_jobs: number
    today_runs: number
    /** Of today, with its percent sign. Absent before the first run. */
    success_rate?: string
    total_snapshots: number
  }
}

export type CrawlerRunStatus = Static<typeof CrawlerRunStatus>
const CrawlerRunStatus = Type.Enum(['SUCCESS', 'FAILED'], { otherwise: '抓取状态无效' })

export type CrawlerLogsQuestion = Static<typeof CrawlerLogsQuestion>
export const CrawlerLogsQuestion = Type.Object({
  page: Type.Optional(Type.Integer()),
  page_size: Type.Optional(Type.Integer()),
  job_key: Type.Optional(Type.String()),
  status: Type.Optional(CrawlerRunStatus),
  keyword: Type.Optional(Type.String()),
})

export interface CrawlerRunLog {
  id: number
  job_key: string
  /** The host that was asked last. */
  source_name: string | null
  status: CrawlerRunStatus
  items_count: number
  duration_ms: number
  started_at: string
  /** Names what the family holds only to whoever has unlocked it. */
  summary: string | null
  error_message: string | null
}

export interface CrawlerLogsPage {
  is_masked: boolean
  items: CrawlerRunLog[]
  total: number
  page: number
}
