import { CrawlerJobChange, CrawlerLogsQuestion, NewCrawlerJob } from '@/protocol/console/quotes'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { addJob, changeJob, describeJobs, findJob, listJobs, removeJob, toggleJob } from './jobs'
import { createRunner, type Run } from './run-job'
import { listRuns } from './runs'
import { runDueJobs } from './schedule'

/** Sources are asked for what the family holds: it takes the unlock to say where they are. */
export function quoteRoutes(app: App, { database, log }: Household) {
  const runJob = createRunner(app, database)
  runDueJobs(app, database, runJob)

  serve(app, 'GET /api/admin/crawler/dashboard', { needs: 'operator' }, ({ isUnlocked }) =>
    describeJobs(database, isUnlocked),
  )

  serve(
    app,
    'GET /api/admin/crawler/logs',
    { needs: 'operator', asks: CrawlerLogsQuestion },
    ({ query, isUnlocked }) => listRuns(database, query, isUnlocked),
  )

  serve(
    app,
    'POST /api/admin/crawler/configs',
    { needs: 'unlocked', once: true, takes: NewCrawlerJob },
    (request) => {
      addJob(database, request.body)
      log(request, `新建了行情任务 ${request.body.job_key}`)
      return { status: 'ok' }
    },
  )

  serve(
    app,
    'PUT /api/admin/crawler/configs/:job',
    { needs: 'unlocked', takes: CrawlerJobChange },
    (request) =>
      database.transaction(() => {
        const job = findJob(database, request.params.job)
        changeJob(database, job, request.body)
        log(request, `修改了行情任务 ${job.job_key}`)
        return { status: 'ok' }
      }),
  )

  serve(app, 'DELETE /api/admin/crawler/configs/:job', { needs: 'operator' }, (request) =>
    database.transaction(() => {
      const job = findJob(database, request.params.job)
      removeJob(database, job)
      log(request, `删除了行情任务 ${job.job_key}`)
      return { status: 'ok' }
    }),
  )

  serve(app, 'POST /api/admin/crawler/configs/:job/toggle', { needs: 'operator' }, (request) =>
    database.transaction(() => {
      const job = findJob(database, request.params.job)
      const is_active = toggleJob(database, job)
      log(request, `${is_active ? '启动' : '暂停'}了行情任务 ${job.job_key}`)
      return { is_active }
    }),
  )

  serve(app, 'POST /api/admin/crawler/trigger/:job', { needs: 'operator' }, async (request) => {
    const { job } = request.params
    const jobs = job === 'all' ? listJobs(database) : [findJob(database, job)]
    log(request, job === 'all' ? '触发了全部行情任务' : `触发了行情任务 ${job}`)
    const runs = await Promise.all(jobs.map(runJob))
    return { message: tellRuns(runs), has_failed: runs.some(({ status }) => status === 'FAILED') }
  })
}

function tellRuns(runs: Run[]): string {
  const [{ job, status, quotes, error }] = runs as [Run]
  if (runs.length === 1) {
    return status === 'SUCCESS'
      ? `「${job.job_name}」已更新 ${quotes.length} 个标的`
      : `「${job.job_name}」抓取失败：${error}`
  }
  const failed = runs.filter((run) => run.status === 'FAILED').length
  const done = `${runs.length - failed} 个任务抓取成功`
  return failed ? `${done}，${failed} 个失败，原因见日志` : done
}
