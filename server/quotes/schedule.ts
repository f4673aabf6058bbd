import type { Database } from '../database/database'
import type { App } from '../requests/serve'
import { takeDueJobs } from './jobs'
import type { RunJob } from './run-job'

const MINUTE = 60_000

/** An error that nobody catches, such as that of a full disk, would end the server. */
const tell = (error: unknown) => console.error('Quotes could not be fetched:', error)

/** Looks at the beginning of each minute what is due. */
export function runDueJobs(app: App, database: Database, runJob: RunJob) {
  let timer: ReturnType<typeof setTimeout>
  const waitForMinute = () => {
    timer = setTimeout(look, MINUTE - (Date.now() % MINUTE)).unref()
  }

  function look() {
    waitForMinute()
    try {
      for (const job of takeDueJobs(database)) runJob(job).catch(tell)
    } catch (error) {
      tell(error)
    }
  }

  waitForMinute()
  app.addHook('onClose', async () => clearTimeout(timer))
}
