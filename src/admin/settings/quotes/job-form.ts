/*
 * Translates between a crawler job and the fields of its dialog, and picks the dialog's wording.
 * `formOf` turns missing values into empty texts that inputs can hold, and `changeOf` turns empty
 * texts back into undefined. The interval passes through as it is, and the job key is no part of a
 * change.
 */
import type { CrawlerJobChange, CrawlerJobConfig } from '@/protocol/console/quotes'

const EMPTY = {
  job_key: '',
  job_name: '',
  interval_minutes: 30,
  cron_expr: '*/30 * * * *',
  primary_source: '',
  backup_source: '',
}

export function formOf(job?: CrawlerJobConfig): typeof EMPTY {
  // A copy, since typing into the form must not alter `EMPTY` for the next new job.
  if (!job) return { ...EMPTY }
  const { job_key, job_name, interval_minutes, cron_expr, primary_source, backup_source } = job
  return {
    job_key,
    job_name,
    interval_minutes,
    cron_expr: cron_expr ?? '',
    primary_source: primary_source ?? '',
    backup_source: backup_source ?? '',
  }
}

/** Whatever is empty is left out. */
export const changeOf = ({ job_name, interval_minutes, ...texts }: typeof EMPTY): CrawlerJobChange => ({
  job_name: job_name.trim(),
  interval_minutes,
  cron_expr: texts.cron_expr.trim() || undefined,
  primary_source: texts.primary_source.trim() || undefined,
  backup_source: texts.backup_source.trim() || undefined,
})

const NEW = {
  title: '新建行情数据源定时任务',
  key: '任务唯一标识 (Job Key)',
  name: '任务名称 (Job Name)',
  cron: 'Cron 表达式 (可选)',
  primary: '主数据源服务商 (Primary Source)',
  backup: '备用数据源 (Backup Source)',
  confirm: '确认创建数据源',
  gap: '请填写任务标识与任务名称',
  done: '已成功创建并加入调度任务',
  doneTitle: '创建成功',
}

/**
 * Typed after `NEW`, so a text added to one set is demanded of the other.
 */
const CHANGED: typeof NEW = {
  title: '配置数据源调度参数',
  key: '任务标识 (只读)',
  name: '任务名称',
  cron: 'Cron 表达式',
  primary: '主数据源服务商',
  backup: '备用数据源',
  confirm: '保存配置',
  gap: '任务名称不能为空',
  done: '配置已更新',
  doneTitle: '更新成功',
}

export const readTexts = (job?: CrawlerJobConfig) => (job ? CHANGED : NEW)
