import type { FastifyInstance, FastifyRequest } from 'fastify'
import { openJournal } from '../books/journal'
import { assertMayEdit } from '../books/rights'
import type { Database } from '../database/database'
import { openBudgets } from './change-budgets'
import { readBudgetSummary } from './summary'

interface ById {
  Params: { id: string }
}

interface Proposal {
  overall_amount: number
  categories?: { category_id: string; amount: number }[]
}

export function budgetRoutes(app: FastifyInstance, database: Database) {
  app.get('/api/budgets/summary', ({ book, query }) => readBudgetSummary(database, book, query))

  app.post('/api/budgets/set', (request) => change(request, (budgets) => budgets.set(request.body)))
  app.post('/api/budgets/adjust', (request) => change(request, (budgets) => budgets.adjust(request.body)))
  app.delete<ById>('/api/budgets/:id', (request) =>
    change(request, (budgets) => budgets.remove(request.params.id)),
  )
  app.delete<ById>('/api/budgets/adjustments/:id', (request) =>
    change(request, (budgets) => budgets.removeAdjustment(request.params.id)),
  )
  app.post<{ Body: Proposal }>('/api/budgets/ai-apply', (request) =>
    change(request, (budgets) => {
      const { overall_amount, categories = [], ...period } = request.body
      budgets.set({ ...period, amount: overall_amount })
      for (const { category_id, amount } of categories) budgets.set({ ...period, category_id, amount })
    }),
  )

  /** Tells the device how new its figures have to be to show the change. */
  function change({ book }: FastifyRequest, work: (budgets: ReturnType<typeof openBudgets>) => void) {
    assertMayEdit(book)
    return database.transaction(() => {
      work(openBudgets(database, book))
      return { status: 'ok', observed_seq: openJournal(database, book.id).latestSeq() }
    })
  }
}
