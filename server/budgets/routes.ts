import {
  AiBudgetApplyRequest,
  AiBudgetRequest,
  BudgetAdjustRequest,
  BudgetQuestion,
  BudgetSetRequest,
  type BudgetsChanged,
} from '@/protocol/budgets'
import type { Membership } from '../requests/membership'
import { openJournal } from '../journal/journal'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { openBudgets } from './change-budgets'
import { proposeBudget } from './proposal'
import { readBudgetSummary } from './summary'

export function budgetRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/budgets/summary', { needs: 'view', asks: BudgetQuestion }, ({ book, query }) =>
    readBudgetSummary(database, book, query),
  )

  serve(app, 'POST /api/budgets/set', { needs: 'edit', takes: BudgetSetRequest }, ({ book, body }) =>
    change(book, (budgets) => budgets.set(body)),
  )
  serve(
    app,
    'POST /api/budgets/adjust',
    { needs: 'edit', once: true, takes: BudgetAdjustRequest },
    ({ book, body }) => change(book, (budgets) => budgets.adjust(body)),
  )
  serve(app, 'DELETE /api/budgets/:id', { needs: 'edit' }, ({ book, params }) =>
    change(book, (budgets) => budgets.remove(params.id)),
  )
  serve(app, 'DELETE /api/budgets/adjustments/:id', { needs: 'edit' }, ({ book, params }) =>
    change(book, (budgets) => budgets.removeAdjustment(params.id)),
  )
  serve(app, 'POST /api/budgets/ai-generate', { needs: 'view', takes: AiBudgetRequest }, ({ book, body }) =>
    proposeBudget(database, book, body),
  )
  serve(app, 'POST /api/budgets/ai-apply', { needs: 'edit', takes: AiBudgetApplyRequest }, ({ book, body }) =>
    change(book, (budgets) => {
      const { overall_amount, categories = [], ...period } = body
      budgets.set({ ...period, amount: overall_amount })
      for (const { category_id, amount } of categories) budgets.set({ ...period, category_id, amount })
    }),
  )

  /** Tells the device how new its figures have to be to show the change. */
  function change(book: Membership, work: (budgets: ReturnType<typeof openBudgets>) => void): BudgetsChanged {
    return database.transaction(() => {
      work(openBudgets(database, book))
      return { status: 'ok', observed_seq: openJournal(database, book).latestSeq() }
    })
  }
}
