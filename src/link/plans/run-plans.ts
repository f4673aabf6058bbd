import { Failure, sentenceOf } from '@/base/failure'
import { toMinorUnits } from '@/ledger/money'
import { PLANNED, scheduledSource } from '@/ledger/record-sources'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { announce } from '@/platform/events'
import type { ScheduledPlan } from '@/protocol/scheduled-plans'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import { getCurrentBookCurrency } from '../books/books'
import { assertSameBook } from '../books/same-book'
import { createTransaction } from '../records/entries'
import { completeEntryList, getEntryMetadata } from '../metadata/entry-metadata'
import { isInFlight, requestKey, shareInFlight } from '../requests/share-in-flight'
import { dueDateOfPlan, periodKey } from './due-dates'
import { readPlanStatus, writePlanStatus } from './plan-status'
import { refreshScheduledPlans } from './scheduled-plans'

// A period of a plan is booked once, however often and on however many devices it is run: the record's id follows from
// the plan and the period, and the ledger gives back the record that stands.

/** Books what is due in the open book, and gives the plans that made a new record. Does nothing during another run. */
export async function runDuePlans(): Promise<ScheduledPlan[]> {
  const identity = captureIdentity()
  const run = requestKey('due-plans', identity)
  return isInFlight(run) ? [] : shareInFlight(run, () => bookDuePlans(identity))
}

/** Books the present period of one plan, switched on or not. When that was done before, the record is `replayed`. */
export async function runScheduledPlan(plan: ScheduledPlan, now = new Date()) {
  const identity = captureIdentity()
  const due = dueDateOfPlan(plan, now)
  if (!identity.bookId || (plan.book_id && plan.book_id !== identity.bookId)) {
    throw new Failure('计划账本不一致，请重新确认')
  }
  if (!due) throw new Failure('本周期尚未到期或已执行')

  await ensureRepositoryReady()
  await Promise.all([completeEntryList('category'), completeEntryList('account')])
  const { category, account } = findEntries(plan)
  toMinorUnits(plan.amount, getCurrentBookCurrency())
  const source = await scheduledSource(plan.id, periodKey(plan, due))
  assertSameBook(identity)

  const record = await createTransaction({
    type: plan.type,
    amount: plan.amount,
    trans_date: due,
    trans_time: '00:00:00',
    category_id: category.id,
    category_name: category.name,
    account_id: account.id,
    account_name: account.name,
    notes: plan.title + PLANNED,
    source,
    expected_book_id: identity.bookId,
  })
  if (isIdentityCurrent(identity)) writePlanStatus(plan.id, { date: record.trans_date })
  return record
}

async function bookDuePlans(identity: SessionIdentity): Promise<ScheduledPlan[]> {
  // What is booked stays booked: a plan changed or stopped on another device must not run as it was.
  const plans = (await refreshScheduledPlans()) ?? []
  const booked: ScheduledPlan[] = []
  for (const plan of plans) {
    if (!isIdentityCurrent(identity)) break
    if (!plan.enabled) continue
    try {
      const due = dueDateOfPlan(plan)
      // The ledger would notice as well, but not without a write at every return to the page.
      if (!due || due === readPlanStatus(plan.id).date) continue
      const { replayed } = await runScheduledPlan(plan)
      if (!replayed) booked.push(plan)
    } catch (error) {
      if (isIdentityCurrent(identity)) reportFailure(plan, sentenceOf(error, '定时记账执行失败'))
    }
  }
  if (booked.length) announce('transaction-created')
  return booked
}

function reportFailure({ id, title }: ScheduledPlan, message: string) {
  const { date } = readPlanStatus(id)
  writePlanStatus(id, { date, error: message })
  announce('scheduled:needs-review', { id, title, message })
}

/** The category and the account that the plan means, if there is no doubt about either. */
function findEntries(plan: ScheduledPlan): { category: CategoryRow; account: AccountRow } {
  const { categories, accounts } = getEntryMetadata()
  const [category, ...otherCategories] = categories.filter(({ id, name, type }) =>
    plan.category_id ? id === plan.category_id : name === plan.category && type === plan.type,
  )
  const [account, ...otherAccounts] = accounts.filter(({ id, name }) =>
    plan.account_id ? id === plan.account_id : name === plan.account,
  )
  const isClear = category?.type === plan.type && account && !otherCategories.length && !otherAccounts.length
  if (!isClear) throw new Failure('请在计划中重新选择有效分类和账户')
  return { category, account }
}
