import { beforeEach, expect, test } from 'vitest'
import { listOutbox } from '@/storage/outbox'
import { listBookRows } from '@/storage/views'
import { localAutomationEvents } from './automation-inbox'
import { ingestAutomationEvent } from './ingest'
import { householdWithAccounts, notice, screen, SETTINGS } from './test-payments'

beforeEach(householdWithAccounts)

test('a payment that the shell vouches for becomes one record, however often it is handed over', async () => {
  const payment = screen()
  const [first, second] = await Promise.all([
    ingestAutomationEvent(payment, SETTINGS),
    ingestAutomationEvent(payment, SETTINGS),
  ])
  expect(first).toMatchObject({ state: 'committed', row: { amount: 25 }, category: { id: 'food' } })
  expect(second).toMatchObject({ state: 'committed', replayed: true })
  expect(await ingestAutomationEvent(payment, SETTINGS)).toMatchObject({ replayed: true })
  expect(listBookRows()).toMatchObject([
    { notes: '星巴克', account_id: 'wechat', category_icon: 'food', source_type: 'AUTOMATION_NOTIFICATION' },
  ])
  expect(listOutbox()).toHaveLength(1)
  expect(await localAutomationEvents()).toEqual([])
})

test('in the other mode it waits', async () => {
  const result = await ingestAutomationEvent(notice(), { ...SETTINGS, mode: 'pill' })
  expect(result).toMatchObject({ state: 'pending', event: { review_reason: 'user_confirmation' } })
  expect(await localAutomationEvents()).toHaveLength(1)
})
