import type { ScheduledPlan } from '@/protocol/scheduled-plans'
import type { Page } from './device'
import type { Household } from './household'
import { inMinor, inYuan, type Ideas } from './ideas'
import type { Model } from './model'
import { hasLists } from './screen'
import type { World } from './world'

const notesOf = ({ title }: ScheduledPlan) => `${title} (定时计划执行)`

/** Plans, which every device of a book carries out by itself. */
export function createPlans({ chance }: World, household: Household, ideas: Ideas, model: Model) {
  function add({ app, later }: Page) {
    if (!hasLists(app)) return
    const [account] = app.getCachedAccounts()
    const [category] = app.getCachedCategories('EXPENSE')
    const plan: ScheduledPlan = {
      id: chance.uuid(),
      title: ideas.newNotes(),
      type: 'EXPENSE',
      amount: inYuan(ideas.newAmount()),
      account_id: account!.id,
      category_id: category!.id,
      cycle: 'DAILY',
      dayOfCycle: 1,
      enabled: true,
      book_id: app.getActiveBookId(),
    }
    model.books.get(plan.book_id!)!.awaited.set(notesOf(plan), {
      type: 'EXPENSE',
      amount: inMinor(plan.amount),
      account: account!.id,
      category: category!.id,
    })
    later(() => app.saveScheduledPlans(plan.book_id!, (plans) => [plan, ...plans]))
  }

  /** Several people take up their phones. */
  function run() {
    for (const { app, later } of household.pages()) {
      // The application waits until there is a book.
      if (chance.happens(0.6) && app.getCachedBooks().length) later(() => app.runDuePlans())
    }
  }

  async function checkPlans(bookId: string) {
    const book = model.books.get(bookId)!
    const plans: ScheduledPlan[] = (await household.ask('/api/preferences/scheduled-plans', bookId)).body
    const canRun = ({ account_id, category_id }: ScheduledPlan) =>
      book.labels.has(account_id!) && book.labels.has(category_id!)
    const missed = plans.find((plan) => canRun(plan) && model.lacks(bookId, notesOf(plan)))
    if (missed) throw new Error(`${notesOf(missed)} was due, and is not booked.`)
  }

  return { add, run, checkPlans }
}
