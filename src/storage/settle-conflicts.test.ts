import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { listen } from '@/platform/events'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { idsOf, lunch, openTab, signIn, type Tab } from './test-tab'

let tab: Tab
let key = ''

const onServer = lunch('a', { amount_minor: 1250, version: 3, notes: '别人改过' })

const snapshot: RecoverySnapshot = {
  book: { id: 'home', currency: 'CNY' },
  capabilities: { view: true, add: true, edit: true, delete: true },
  transactions: [onServer],
  missing_ids: [],
  accounts: [],
  categories: [],
  latest_seq: 9,
}

/** A lunch on the server, made dearer here, which the server refused. */
beforeEach(async () => {
  signIn()
  tab = await openTab()
  await tab.cacheServerRows([lunch('a', { amount_minor: 1250, version: 1 })])
  const { sync_id } = await tab.enqueueMutation('UPDATE', { id: 'a', amount: '20.00', images: '["photo"]' })
  await tab.recordRejections([{ sync_id, code: 'VERSION_CONFLICT', message: '记录已被修改' }])
  key = (await tab.loadConflictGroups())[0]!.key
})

test('the server’s record takes the place of the refused change, once', async () => {
  const heard = vi.fn()
  onTestFinished(listen('sync:conflicts_changed', heard))
  const plan = await tab.prepareConflictPlan(key, snapshot, 'ADOPT_SERVER')
  expect(await tab.applyConflictPlan(plan)).toMatchObject({ replayed: false, new_sync_ids: [] })
  expect(tab.getActiveRow('a')).toMatchObject({ notes: '别人改过', version: 3, sync_status: 'synced' })
  expect(tab.listOutbox()).toEqual([])
  expect(await tab.loadConflictGroups()).toEqual([])
  expect(heard).toHaveBeenCalledOnce()

  expect(await tab.applyConflictPlan(plan)).toMatchObject({ replayed: true })
  const altered = { ...plan, expected_revision: '' }
  await expect(tab.applyConflictPlan(altered)).rejects.toThrow('相同确认标识被用于不同冲突决策，请重新准备')
})

test('the own change goes out again on top of the server’s record', async () => {
  const plan = await tab.prepareConflictPlan(key, snapshot, 'RESUBMIT_LOCAL', { notes: '和同事' })
  const { new_sync_ids } = await tab.applyConflictPlan(plan)
  const payload = {
    id: 'a',
    book_id: 'home',
    version: 3,
    amount: '20.00',
    amount_minor: 2000,
    notes: '和同事',
    images: '["photo"]',
  }
  expect(tab.selectOutboxBatch()).toMatchObject([{ sync_id: new_sync_ids[0], action: 'UPDATE', payload }])
  expect(tab.getActiveRow('a')).toMatchObject({
    amount: 20,
    notes: '和同事',
    images: '["photo"]',
    version: 4,
    sync_status: 'pending',
  })
})

test('a record that is gone on the server goes here, too', async () => {
  const gone = { ...snapshot, transactions: [], missing_ids: ['a'] }
  await tab.applyConflictPlan(await tab.prepareConflictPlan(key, gone, 'ADOPT_SERVER'))
  expect(idsOf(tab.listBookRows())).toEqual([])
})

test('a decision holds only for the state on which it was made', async () => {
  const plan = await tab.prepareConflictPlan(key, snapshot, 'ADOPT_SERVER')
  await tab.applyDeltaPage([], 10)
  await expect(tab.applyConflictPlan(plan)).rejects.toMatchObject({
    message: '恢复快照早于当前同步观察点，请重新读取云端',
    code: 'STALE_RECOVERY_PLAN',
  })
  await tab.enqueueMutation('CREATE', lunch('a'))
  await expect(tab.applyConflictPlan(plan)).rejects.toMatchObject({
    message: '冲突组已被其他标签页或同步修改，请重新读取后确认',
    code: 'STALE_RECOVERY_PLAN',
  })
  expect(tab.listOutbox()).toHaveLength(2)

  tab.setActiveBook('trip')
  await expect(tab.applyConflictPlan(plan)).rejects.toThrow('确认页面的账号或账本已改变，请重新准备')
})
