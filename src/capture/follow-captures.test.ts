import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { confirmAutomationEvent, localAutomationEvents } from './automation-inbox'
import { followCaptures } from './follow-captures'
import { ingestAutomationEvent } from './ingest'
import { householdWithAccounts, notice, screen, SETTINGS } from './test-payments'
import { saveAutoTrackingSettings } from './settings/automation-settings'

const page = effectScope()

beforeEach(householdWithAccounts)
afterEach(() => page.stop())

test('once a payment is confirmed, another notice of it says that it may be recorded already', async () => {
  const asking = { ...SETTINGS, mode: 'pill' } as const
  saveAutoTrackingSettings(asking)
  const { event: seen } = await ingestAutomationEvent(screen(), asking)
  await ingestAutomationEvent(notice(), asking)
  const tell = vi.fn()
  page.run(() => followCaptures(tell))
  await vi.waitFor(() => expect(tell).toHaveBeenCalledTimes(2))
  await confirmAutomationEvent(seen!, 'food', 'wechat')
  await vi.waitFor(async () =>
    expect(await localAutomationEvents()).toMatchObject([{ review_reason: 'possible_duplicate' }]),
  )
})
