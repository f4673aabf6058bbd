/*
 * Reads the crawler dashboard and carries out what operators do with its jobs: switch, delete and
 * run. Each of these leads to a reread, so that the page shows the state the server reports and
 * not one worked out here. After a deletion or a run the logs are loaded anew too.
 */
import { ask } from '@/link/requests/ask'
import type { CrawlerJobConfig } from '@/protocol/console/quotes'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'
import { useGuarded } from '../../privacy/use-guarded'

const JOB = '/api/admin/crawler/configs/:job'

/** The jobs that fetch quotes. `loadCrawlerLogs` shows what came of them. */
export function useQuoteJobs(loadCrawlerLogs: () => void) {
  const { answer, busy, failure, again } = useGuarded(() =>
    ask('GET /api/admin/crawler/dashboard', {}, '获取行情爬虫大盘失败'),
  )
  // Switching and deleting are tracked by job key, while all runs share the one `triggeringJob`.
  const { attempt, isBusyWith } = useDeed()
  const { busy: triggeringJob, attempt: trigger } = useDeed()

  async function loadCrawlerDashboard() {
    loadCrawlerLogs()
    await again()
  }

  /** One at a time: the server turns the switch, whichever way it stands, and has done so also where its answer is lost. */
  const handleToggleCrawlerJob = ({ job_key, job_name }: CrawlerJobConfig) =>
    attempt(
      '错误',
      async () => {
        const request = ask(`POST ${JOB}/toggle`, { job: job_key }, '切换数据源启停状态失败')
        // The reread happens after success and failure alike, and is over before the message
        // appears. A failure then still reaches `attempt`.
        const { is_active } = await request.finally(again)
        void showAppAlert(`任务「${job_name}」已${is_active ? '启动' : '暂停'}`, '成功', '✅')
      },
      undefined,
      job_key,
    )

  async function handleDeleteCrawlerConfig({ job_key, job_name }: CrawlerJobConfig) {
    const question = `确定要删除数据源任务「${job_name}」(${job_key}) 吗？删除后系统将停止该源的自动抓取调度。`
    // Declining leaves everything as it is, without a reread.
    if (!(await showAppConfirm(question, '删除数据源', '🗑️'))) return
    await attempt(
      '错误',
      async () => {
        await ask(`DELETE ${JOB}`, { job: job_key }, '删除数据源失败')
        void showAppAlert(`数据源「${job_name}」已成功删除`, '删除成功', '✅')
      },
      undefined,
      job_key,
    )
    await loadCrawlerDashboard()
  }

  /** The server answers when the sources have. */
  const start = (job: string, title: string, icon: string) =>
    trigger('错误', async () => {
      const told = await ask('POST /api/admin/crawler/trigger/:job', { job }, '触发爬虫抓取失败')
      // An answered request can still report a run that got nothing, which must not be titled as a
      // success.
      if (told.has_failed) void showAppAlert(told.message, '抓取未成功', '⚠️')
      else void showAppAlert(told.message, title, icon)
      await loadCrawlerDashboard()
    })

  return {
    dashboard: answer,
    loadingCrawler: busy,
    failure,
    loadCrawlerDashboard,
    triggeringJob,
    isBusyWith,
    handleToggleCrawlerJob,
    handleDeleteCrawlerConfig,
    handleTriggerSingleCrawlerJob: (job: string) => start(job, '触发成功', '⚡'),
    // 'all' takes the place of a job key in the path.
    handleTriggerAllCrawlerJobs: () => start('all', '全量触发', '🚀'),
  }
}
