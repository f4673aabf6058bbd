import type { BrowserContext, Page } from '@playwright/test'
import type { CaptureEvent } from '../src/ledger/capture/capture'

/**
 * Puts an Android shell around the page, or around all of a phone's. It writes down what it is told, and gives the answers that it is given. The
 * payments that it has seen wait in a queue, which outlives the page as a phone's does, until the page has kept them.
 */
export async function putInShell(
  page: Pick<BrowserContext, 'addInitScript'>,
  answers: Record<string, unknown> = {},
) {
  await page.addInitScript((given) => {
    const phone = {
      get queue(): CaptureEvent[] {
        return JSON.parse(localStorage.getItem('phone_queue') ?? '[]')
      },
      set queue(events) {
        localStorage.setItem('phone_queue', JSON.stringify(events))
      },
      /** Whose page it is. */
      get owner(): CaptureEvent {
        return JSON.parse(localStorage.getItem('phone_owner') ?? '{}')
      },
      set owner(owner) {
        localStorage.setItem('phone_owner', JSON.stringify(owner))
      },
    }
    const told: string[] = []
    const members: Record<string, (...details: string[]) => unknown> = {
      syncLedgerIdentity(capture_user_id, capture_book_id) {
        phone.owner = { capture_user_id, capture_book_id }
      },
      getPendingOutbox: () => JSON.stringify(phone.queue),
      ackCapturedEvent(_app, id) {
        phone.queue = phone.queue.filter((event) => event.source_event_id !== id)
      },
      claimCapturedEvent(_app, id, capture_user_id, capture_book_id) {
        const owner = { capture_user_id, capture_book_id }
        phone.queue = phone.queue.map((event) =>
          event.source_event_id === id ? { ...event, ...owner } : event,
        )
      },
      isAccessibilityServiceEnabled: () => true,
      isNotificationListenerEnabled: () => true,
      isBatteryOptimizationIgnored: () => false,
      getAutomationDiagnostics: () =>
        JSON.stringify({
          schema: 1,
          notification_authorized: true,
          notification_connected: true,
          accessibility_connected: true,
          last_capture_at_ms: Date.now(),
          screen_event_count: 3,
        }),
    }
    const hear =
      (member: string) =>
      (...details: string[]) => {
        told.push(`${member}(${details.join()})`)
        return member in given ? given[member] : members[member]?.(...details)
      }
    window.AndroidBridge = new Proxy({}, { get: (_, member: string) => hear(member) })

    /** It belongs to whoever the shell was told of last, unless it names somebody itself. */
    const see = (payment: CaptureEvent) => {
      const event = { ...phone.owner, ...payment }
      phone.queue = [...phone.queue, event]
      window.dispatchEvent(new CustomEvent('automation:candidate', { detail: event }))
    }
    Object.assign(window, { told, see })
  }, answers)
}

/** What the shell was told since the last question, as far as it is about these members. */
export const toldShell = (page: Page, ...members: string[]) =>
  page.evaluate((names) => {
    const { told } = window as unknown as { told: string[] }
    return told.splice(0).filter((call) => names.some((name) => call.startsWith(`${name}(`)))
  }, members)

/** What the shell read from a payment screen, after it had seen the person pay. */
export const paid = (fields: CaptureEvent): CaptureEvent => ({
  source_package: 'A11Y_WECHAT',
  payment_channel: 'WECHAT',
  capture_method: 'SCREEN',
  active_proof: 'PAYMENT_ACTION',
  payment_flow: 'ACTIVE',
  kind: 'EXPENSE',
  currency: 'CNY',
  account_hint: '微信零钱',
  requires_review: false,
  ...fields,
})

/** The payment app's own notice of it. */
export const noticed = (fields: CaptureEvent): CaptureEvent =>
  paid({
    source_package: 'com.tencent.mm',
    capture_method: 'NOTIFICATION',
    active_proof: 'PAYMENT_NOTIFICATION',
    ...fields,
  })

/** The shell sees a payment at this moment. */
export const see = (page: Page, payment: CaptureEvent) =>
  page.evaluate((event) => {
    const shell = window as unknown as { see(payment: CaptureEvent): void }
    shell.see({ occurred_at_epoch_ms: Date.now(), ...event })
  }, payment)

/** What still waits in the shell. */
export const queued = (page: Page) =>
  page.evaluate(() => {
    const events: CaptureEvent[] = JSON.parse(window.AndroidBridge!.getPendingOutbox!())
    return events.map(({ merchant }) => merchant)
  })
