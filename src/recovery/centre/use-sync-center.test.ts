/*
 * Loses the answer of the server during a sync, asks through the sync centre what became of the
 * change, and waits until the status says that all is synced.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { createTransaction } from '@/link/records/entries'
import { runSyncCycle } from '@/link/sync/sync-cycle'
import { useSyncStatus } from '@/link/sync/sync-status'
import { lineCut, startSyncServer } from '@/link/sync/test-sync-server'
import { emptyDevice, signInHere, until } from '@/link/test-household'
import { useSyncCenter } from './use-sync-center'

afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('whoever asks what became of a lost answer reads it, and all is synced at once', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  emptyDevice()
  await signInHere()
  const server = startSyncServer()
  await createTransaction({ type: 'EXPENSE', amount: '12.50', trans_date: '2024-05-06', notes: '午饭' })
  server.interrupt = lineCut
  await runSyncCycle()
  const { syncLabel } = useSyncStatus()
  expect(syncLabel.value).toBe('同步未完成 · 本机保留')

  server.interrupt = undefined
  // Stopping the scope at the end gives the composable its chance to clean up.
  const scope = effectScope()
  const centre = scope.run(() => useSyncCenter(async () => {}))!
  await centre.query()
  expect(centre.outcome.value).toContain('发送结果已核对')
  // `query` starts a sync but does not wait for it, so the label turns only some time after the
  // outcome is there.
  await until(() => syncLabel.value === '已同步')
  scope.stop()
})
