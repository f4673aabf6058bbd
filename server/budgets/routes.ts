import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import {
  AiBudgetApplyRequest,
  AiBudgetRequest,
  BudgetAdjustRequest,
  BudgetQuestion,
  BudgetSetRequest,
  type AiBudgetProposal,
  type BudgetsChanged,
} from '@/protocol/budgets'
import type { Membership } from '../books/books'
import { openJournal } from '../books/journal'
import type { Database } from '../database/database'
import { asks, names, needs, takes, type App } from '../requests/routes'
import { openBudgets } from './change-budgets'
import { proposeBudget } from './proposal'
import { readBudgetSummary } from './summary'

export function budgetRoutes(app: App, database: Database) {
  app.get('/api/budgets/summary', asks(BudgetQuestion), ({ book, query }): BudgetSummary =>
    readBudgetSummary(database, book, query),
  )

  app.post('/api/budgets/set', needs('edit', takes(BudgetSetRequest)), ({ book, body }) =>
    change(book, (budgets) => budgets.set(body)),
  )
  app.post('/api/budgets/adjust', needs('edit', takes(BudgetAdjustRequest)), ({ book, body }) =>
    change(book, (budgets) => budgets.adjust(body)),
  )
  app.delete('/api/budgets/:id', needs('edit', names('id')), ({ book, params }) =>
    change(book, (budgets) => budgets.remove(params.id)),
  )
  app.delete('/api/budgets/adjustments/:id', needs('edit', names('id')), ({ book, params }) =>
    change(book, (budgets) => budgets.removeAdjustment(params.id)),
  )
  app.post('/api/budgets/ai-generate', takes(AiBudgetRequest), ({ book, body }): AiBudgetProposal =>
    proposeBudget(database, book, body),
  )
  app.post('/api/budgets/ai-apply', needs('edit', takes(AiBudgetApplyRequest)), ({ book, body }) =>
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
