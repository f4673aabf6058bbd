import { formatLocalDate } from '@/ledger/calendar'
import {
  BillDetectionRequest,
  RecurringBillPatch,
  RecurringBillRequest,
  type BillDetection,
  type RecurringBill,
  type RecurringBillChanged,
  type RecurringBillQuota,
  type RecurringBills,
} from '@/protocol/recurring-bills'
import type { Membership } from '../books/books'
import type { Database } from '../database/database'
import { names, needs, takes, type App } from '../requests/routes'
import { changeBill, describeBill, enterBill, listBills, type Bill } from './bills'
import { followCharges } from './charges'
import { detectBills, readQuota } from './detect-bills'

export function recurringBillRoutes(app: App, database: Database) {
  app.get('/api/v1/subscriptions', async ({ book }): Promise<RecurringBills> => {
    const items = await listCurrent(book)
    return { items, total: items.length }
  })

  app.get('/api/v1/subscriptions/quota', ({ user }): RecurringBillQuota => readQuota(database, user.id))

  app.post(
    '/api/v1/subscriptions/ai-detect',
    needs('edit', takes(BillDetectionRequest)),
    async ({ book, user }): Promise<BillDetection> => {
      await detectBills(database, book, formatLocalDate())
      return { items: await listCurrent(book), quota: readQuota(database, user.id) }
    },
  )

  app.post('/api/v1/subscriptions', needs('edit', takes(RecurringBillRequest)), ({ book, body }) =>
    change(book, () => enterBill(database, book, body)),
  )
  app.patch(
    '/api/v1/subscriptions/:id',
    needs('edit', takes(RecurringBillPatch, 'id')),
    ({ book, params, body }) => change(book, () => changeBill(database, book, params.id, body)),
  )
  app.delete('/api/v1/subscriptions/:id', needs('edit', names('id')), ({ book, params }) =>
    change(book, () => changeBill(database, book, params.id, { action: 'cancel' })),
  )

  function change(book: Membership, work: () => Bill): RecurringBillChanged {
    return { data: describeBill(database.transaction(work), book.currency) }
  }

  async function listCurrent(book: Membership): Promise<RecurringBill[]> {
    await followCharges(database, book, formatLocalDate())
    return listBills(database, book.id)
      .filter(({ state }) => state !== 'CANCELLED')
      .map((bill) => describeBill(bill, book.currency))
  }
}
