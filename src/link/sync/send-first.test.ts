import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTransaction } from '../records/entries'
import { emptyDevice, later, signInHere, until } from '../test-household'
import { sendFirst, sendWaiting } from './send-first'
import { runSyncCycle } from './sync-cycle'
import { progress } from './sync-status'
import { lineCut, startSyncServer } from './test-sync-server'

const record = (notes: string) =>
  createTransaction({ type: 'EXPENSE', amount: '12.50', trans_date: '2024-05-06', notes })

let server: ReturnType<typeof startSyncServer>
const isPush = ({ path }: { path: string }) => path.endsWith('batch-push')

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  vi.spyOn(console, 'warn').mockReturnValue()
  emptyDevice()
  await signInHere()
  server = startSyncServer()
})

afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('whoever asks anew after each sync does not sync for ever over what the server does not take', async () => {
  await record('午饭')
  server.interrupt = (request) => (isPush(request) ? lineCut() : undefined)
  await sendWaiting()
  const { length } = server.sent
  expect(server.sent.some(isPush)).toBe(true)
  await sendWaiting()
  expect(server.sent).toHaveLength(length)
})

test('what was on its way when the page was reloaded may have arrived or not: that is known a minute later', async () => {
  await record('午饭')
  const end = later()
  server.interrupt = (request) => (isPush(request) ? end.promise.then(lineCut) : undefined)
  const cutCycle = runSyncCycle()
  await until(() => server.sent.some(isPush))

  vi.resetModules()
  const nextPage = await import('./send-first')
  server.interrupt = undefined
  await expect(nextPage.sendFirst('导入')).rejects.toThrow('请等首页显示「已同步」后再导入')
  vi.advanceTimersByTime(60_000)
  await nextPage.sendFirst('导入')
  expect(server.feed).toHaveLength(1)
  end.settle()
  await cutCycle
})

test('whoever asks while others sync waits for them, and is not refused', async () => {
  const line = later()
  server.interrupt = ({ path }) => (path.endsWith('delta') ? line.promise : undefined)
  void runSyncCycle()
  await until(() => server.paths().includes('delta'))
  await record('午饭')
  const sent = sendFirst('导入')
  line.settle()
  await until(() => !progress.inCycle)
  void runSyncCycle()
  await sent
  expect(server.feed).toHaveLength(1)
})

test('a line that says nothing for a minute keeps nobody waiting longer', async () => {
  await record('午饭')
  server.interrupt = (request) => (isPush(request) ? new Promise(() => {}) : undefined)
  const refused = expect(sendFirst('导入')).rejects.toThrow('本机还有账目没有同步')
  await until(() => server.sent.some(isPush))
  vi.advanceTimersByTime(60_000)
  await refused
})
