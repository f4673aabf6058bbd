/*
 * Runs due plans against a made-up plan server and looks at the rows, the stored status and the
 * events that result. Each test starts signed in on an emptied device with categories and accounts
 * stored for the open book, because a plan is refused unless both are found there without doubt.
 * Where a test removes the stored status before another run, that status can no longer hold the
 * plan back, and the ledger itself has to prevent a second record.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { nextTurn } from '@/base/slices'
import { formatLocalDate } from '@/ledger/calendar'
import { listen } from '@/platform/events'
import type { CategoryRow } from '@/ledger/types'
import type { ScheduledPlan } from '@/protocol/scheduled-plans'
import { setActiveBook } from '@/storage/active-book'
import { cacheEntryMetadata } from '@/storage/intake'
import { ensureRepositoryReady, resetRepositorySession } from '@/storage/session'
import { listBookRows } from '@/storage/views'
import { deleteTransaction } from '../records/entries'
import { answerRequests, emptyDevice, later, signInHere, type SentRequest } from '../test-household'
import { planStatusKey, readPlanStatus } from './plan-status'
import { runDuePlans, runScheduledPlan } from './run-plans'
import { loadScheduledPlans } from './scheduled-plans'
import { planServer, rent } from './test-plans'

const TODAY = formatLocalDate()

/** Another tab of the same browser: modules of its own over the same database. */
async function openTwinTab() {
  // The imports below then load fresh modules with state of their own, while those imported at the
  // top stay as they are.
  vi.resetModules()
  const { ensureRepositoryReady: ready } = await import('@/storage/session')
  await ready()
  return { ...(await import('./run-plans')), ...(await import('@/storage/views')) }
}

const PLANS = 'GET /api/preferences/scheduled-plans'
/**
 * Passes on the list of sent requests, so that a test can count them.
 */
const givePlans = (...plans: ScheduledPlan[]) => answerRequests(planServer(plans).answers)

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  // Two expense categories share a name, so a plan that gives only the name leaves a doubt. The
  // income category serves as one of the wrong type.
  const categories: CategoryRow[] = [
    { id: 'home', name: '居家', type: 'EXPENSE' },
    { id: 'other', name: '居家', type: 'EXPENSE' },
    { id: 'pay', name: '工资', type: 'INCOME' },
  ]
  await cacheEntryMetadata('category', categories, 0, 0)
  await cacheEntryMetadata('account', [{ id: 'card', name: '银行卡' }], 0, 0)
})

describe('a due plan books once', () => {
  test('however often the page comes back, also after the record was deleted', async () => {
    givePlans(rent(), rent({ id: 'paused', enabled: false }))
    const created = vi.fn()
    const stop = listen('transaction-created', created)

    expect(await runDuePlans()).toMatchObject([{ id: 'rent' }])
    expect(listBookRows()).toMatchObject([
      { trans_date: TODAY, amount: 4500, notes: '房租 (定时计划执行)', category_name: '居家' },
    ])
    expect(readPlanStatus('rent')).toEqual({ date: TODAY })

    // The status already has this due day, so the run skips the plan before it reaches the ledger.
    expect(await runDuePlans()).toEqual([])
    resetRepositorySession()
    await ensureRepositoryReady()
    // Without the status the plan is run again. The ledger answers with the standing record as
    // replayed, which does not count as newly booked.
    localStorage.removeItem(planStatusKey('rent'))
    expect(await runDuePlans()).toEqual([])
    expect(listBookRows()).toHaveLength(1)

    // Deleting the record does not free its period: another run must not bring it back.
    await deleteTransaction(listBookRows()[0]!.id)
    localStorage.removeItem(planStatusKey('rent'))
    expect(await runDuePlans()).toEqual([])
    expect(listBookRows()).toEqual([])
    expect(created).toHaveBeenCalledOnce()
    stop()
  })

  test('when two tabs wake up together', async () => {
    givePlans(rent())
    const twin = await openTwinTab()
    const booked = await Promise.all([runDuePlans(), twin.runDuePlans()])
    // Either tab may be the one that books, so the two results are joined before they are
    // compared.
    expect(booked.flat()).toMatchObject([{ id: 'rent' }])
    // A new session is opened before counting, so that the rows do not come from what this tab
    // held in memory during the run.
    resetRepositorySession()
    await ensureRepositoryReady()
    expect(listBookRows()).toHaveLength(1)
  })

  test('when the page asks again during a run', async () => {
    const sent = givePlans(rent())
    // The second call finds a run under the same key and gives an empty list at once, without a
    // request of its own.
    const booked = await Promise.all([runDuePlans(), runDuePlans()])
    expect(booked.map((plans) => plans.length)).toEqual([1, 0])
    expect(sent).toHaveLength(1)
  })

  test('when someone presses the button too', async () => {
    givePlans(rent())
    await runDuePlans()
    // The button also runs a plan that is switched off. The period is already booked, so the
    // standing record with 4500 comes back and the 9 is ignored.
    expect(await runScheduledPlan(rent({ enabled: false, amount: 9 }))).toMatchObject({
      amount: 4500,
      replayed: true,
    })
  })
})

test('a plan is booked as another device has changed it, and not at all when it was stopped there', async () => {
  const server = planServer([rent(), rent({ id: 'paused' }), rent({ id: 'dropped' })])
  answerRequests(server.answers)
  await loadScheduledPlans()
  // The plans loaded above are now out of date: one has a new amount, one is switched off and one
  // is gone. The run asks the server again before it books, so only the first is booked, with
  // 5000.
  server.plans = [rent({ amount: '5000' }), rent({ id: 'paused', enabled: false })]

  await runDuePlans()
  expect(listBookRows()).toMatchObject([{ amount: 5000 }])
})

test('whoever opens another book meanwhile gets what is due there, as the server has it now', async () => {
  const server = planServer()
  // Holds back the answer for book-1 until the other book is open and its run has begun.
  const line = later()
  const answer = async (request: SentRequest) => {
    if (request.query.book_id === 'book-1') await line.promise
    return server.answers[PLANS]!(request)
  }
  answerRequests({ [PLANS]: answer })
  setActiveBook('book-2')
  await cacheEntryMetadata('category', [{ id: 'home', name: '居家', type: 'EXPENSE' }], 0, 0)
  await cacheEntryMetadata('account', [{ id: 'card', name: '银行卡' }], 0, 0)
  // This is the state that the device loads for book-2: two plans, the first without the new
  // amount. The server then changes, so booking from the loaded state would show as a wrong amount
  // or a second row.
  server.plans = [rent({ book_id: 'book-2' }), rent({ id: 'stopped', book_id: 'book-2' })]
  await loadScheduledPlans()
  server.plans = [rent({ book_id: 'book-2', amount: '5000' })]

  setActiveBook('book-1')
  const former = runDuePlans()
  await nextTurn()
  setActiveBook('book-2')
  // The key of a run includes the identity, so this one is not taken for a repeat of the run for
  // book-1.
  const present = runDuePlans()
  line.settle()
  // The former run sees that its identity is no longer current and stops before it books a plan.
  expect([await former, (await present).length]).toEqual([[], 1])
  expect(listBookRows()).toMatchObject([{ amount: 5000 }])
})

test('a plan that fails says why, keeps the day of its last run, and holds up no other', async () => {
  // Without an id the category is sought by name and type, and two fit.
  const broken = rent({ id: 'broken', category_id: undefined, category: '居家' })
  givePlans(broken, rent({ id: 'fine' }))
  // An earlier day does not keep the plan from being tried, and it must still be there beside the
  // error afterwards.
  localStorage.setItem('cq_plan_status:user-1:book-1:broken', JSON.stringify({ date: '2024-05-05' }))
  const reviews: unknown[] = []
  const stop = listen('scheduled:needs-review', ({ detail }) => reviews.push(detail))

  expect(await runDuePlans()).toMatchObject([{ id: 'fine' }])
  const error = '请在计划中重新选择有效分类和账户'
  expect(reviews).toEqual([{ id: 'broken', title: '房租', message: error }])
  expect(readPlanStatus('broken')).toEqual({ date: '2024-05-05', error })
  stop()
})

// Each row changes one thing in a plan that would otherwise be booked. All these checks come
// before createTransaction, so a refusal leaves no row behind.
test.each<[string, Partial<ScheduledPlan>]>([
  ['计划账本不一致，请重新确认', { book_id: 'book-2' }],
  ['本周期尚未到期或已执行', { lastRunDate: TODAY }],
  ['请在计划中重新选择有效分类和账户', { category_id: 'pay' }],
  ['请在计划中重新选择有效分类和账户', { account_id: 'gone' }],
  ['金额最多支持 2 位小数', { amount: '12.345' }],
])('nothing is booked when it reads %s', async (message, fields) => {
  await expect(runScheduledPlan(rent(fields))).rejects.toThrow(message)
  expect(listBookRows()).toEqual([])
})
