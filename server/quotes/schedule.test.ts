import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { openDatabase } from '../database/database'
import { runDueJobs } from './schedule'

afterEach(() => vi.useRealTimers())

test('an active job runs once in each minute in which it is due, also after a failure, until the server stops', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quotes-'))
  const database = openDatabase(folder)
  const tell = vi.spyOn(console, 'error').mockReturnValue()
  vi.useFakeTimers({ now: new Date('2027-01-15T09:59:30+08:00') })
  database.run(`UPDATE quote_jobs SET is_active = 1 WHERE job_key = 'gold_spot'`)
  const runJob = vi.fn().mockRejectedValue(new Error('The disk is full.'))
  let stop: (() => Promise<void>) | undefined
  runDueJobs({ addHook: (_: string, hook: typeof stop) => (stop = hook) } as never, database, runJob)

  const runsAfter = async (seconds: number) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    return runJob.mock.calls.map(([job]) => job.job_key)
  }
  expect(await runsAfter(29)).toEqual([])
  expect(await runsAfter(1)).toEqual(['gold_spot'])
  expect(await runsAfter(29 * 60)).toHaveLength(1)
  expect(await runsAfter(60)).toHaveLength(2)
  expect(tell).toHaveBeenCalledTimes(2)
  await stop!()
  expect(await runsAfter(3600)).toHaveLength(2)

  database.close()
  rmSync(folder, { recursive: true })
})
