import type { CaptureEvent } from '@/ledger/capture/capture'
import type { Household } from './household'
import { inYuan, type Ideas } from './ideas'
import type { Page } from './device'
import type { Model } from './model'
import { hasLists } from './screen'
import type { World } from './world'

/** Of these a person knows that the payment stands in the book already. */
const DOUBTS = ['possible_duplicate', 'linkage_ambiguous']

/** Payments with a phone, which records them by itself. */
export function createPayments(
  { chance, clock, story }: World,
  household: Household,
  ideas: Ideas,
  model: Model,
) {
  const [phone] = household.devices
  const shell = phone!.shell!
  /** The book of each, by whom was paid. */
  const payments = new Map<string, string>()

  /** The shell sees it on the screen, and often the payment application tells of it, too. */
  function pay() {
    const bookId = shell.bookId()
    const merchant = ideas.newNotes()
    const amount = ideas.newAmount()
    if (!bookId) return
    story.tell(phone!.name, 'pays', merchant, amount)
    payments.set(merchant, bookId)
    model.books.get(bookId)!.awaited.set(merchant, { type: 'EXPENSE', amount, notes: merchant })
    const payment: CaptureEvent = {
      merchant,
      amount: inYuan(amount),
      currency: 'CNY',
      occurred_at_epoch_ms: clock.now() + phone!.ahead,
      payment_channel: 'WECHAT',
      kind: 'EXPENSE',
      account_hint: '微信零钱',
      payment_flow: 'ACTIVE',
      requires_review: false,
    }
    const seen = { source_package: 'A11Y_WECHAT', capture_method: 'SCREEN', active_proof: 'PAYMENT_ACTION' }
    const told = {
      source_package: 'com.tencent.mm',
      capture_method: 'NOTIFICATION',
      active_proof: 'PAYMENT_NOTIFICATION',
    }
    tell({ ...payment, ...seen, source_event_id: merchant })
    if (chance.happens(0.6)) {
      clock.setTimer(
        () => tell({ ...payment, ...told, source_event_id: `${merchant}的通知` }),
        chance.between(0, 60_000),
      )
    }
  }

  function tell(payment: CaptureEvent) {
    const detail = shell.see(payment)
    for (const page of phone!.pages) page.announce(new CustomEvent('automation:candidate', { detail }))
  }

  /** Decides about payments that the phone could not record by itself. */
  async function lookIntoInbox({ app }: Page) {
    for (;;) {
      const captures = await clock.wait(app.localAutomationEvents())
      const capture = captures.find(({ state, requires_review }) => state === 'PENDING' && requires_review)
      if (!capture || !hasLists(app)) return
      const [category] = app.getCachedCategories('EXPENSE')
      const [account] = app.getCachedAccounts()
      const isKnown = DOUBTS.includes(capture.review_reason!)
      const decision = isKnown
        ? app.dismissAutomationEvent(capture)
        : app.confirmAutomationEvent(capture, category!.id, account!.id)
      try {
        await clock.wait<unknown>(decision)
      } catch (error) {
        if (!(error instanceof app.Failure)) throw error
        return story.tell(phone!.name, 'could not decide:', error)
      }
    }
  }

  function checkPayments() {
    for (const [merchant, bookId] of payments) {
      if (model.lacks(bookId, merchant)) throw new Error(`${merchant} was paid, and is in no book.`)
    }
  }

  return { pay, lookIntoInbox, checkPayments }
}
