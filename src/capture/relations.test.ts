import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { deleteTransaction, updateTransaction } from '@/link/records/entries'
import { onTransactionEdited } from '@/storage/changes/mutate'
import { listOutbox } from '@/storage/outbox'
import { listBookRows } from '@/storage/views'
import { localAutomationEvents } from './automation-inbox'
import { ingestAutomationEvent } from './ingest'
import { markEditedAutomationCapture } from './mark-edited'
import { householdWithAccounts, notice, screen, SETTINGS } from './test-payments'
import type { CaptureEvent } from './types'

const NOON = new Date('2026-05-06T12:00:00+08:00').getTime()
const after = (seconds: number) => ({ occurred_at_epoch_ms: NOON + seconds * 1000 })

const ingest = (event: CaptureEvent) => ingestAutomationEvent(event, SETTINGS)
const waiting = async () =>
  (await localAutomationEvents()).map(({ review_reason, amount }) => [review_reason, amount])
const sent = () => listOutbox().map(({ action, intent }) => [action, intent])

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOON + 60_000 })
  await householdWithAccounts()
  onTransactionEdited(markEditedAutomationCapture)
})

afterEach(() => {
  vi.useRealTimers()
  onTransactionEdited(undefined)
})

test('the notice of a payment that was seen on the screen belongs to its record', async () => {
  await ingest(screen(after(0)))
  expect(await ingest(notice(after(40)))).toMatchObject({ state: 'ignored', event: { state: 'LINKED' } })
  expect(await waiting()).toEqual([])
  expect(listBookRows()).toHaveLength(1)
  expect(listOutbox()).toHaveLength(1)
})
