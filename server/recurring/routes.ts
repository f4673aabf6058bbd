import { formatLocalDate } from '@/ledger/calendar'
import {
  BillDetectionRequest,
  RecurringBillPatch,
  RecurringBillRequest,
  type RecurringBill,
  type RecurringBillChanged,
} from '@/protocol/recurring-bills'
import type { Membership } from '../requests/membership'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { changeBill, describeBill, enterBill, listBills, type Bill } from './bills'
import { followCharges } from './charges'
import { detectBills, readQuota } from './detect-bills'

export function recurringBillRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/v1/subscriptions', { needs: 'view' }, async ({ book }) => {
    const items = await listCurrent(book)
    return { items, total: items.length }
  })

  serve(app, 'GET /api/v1/subscriptions/quota', { needs: 'view' }, ({ user }) => readQuota(database, user.id))

  serve(
    app,
    'POST /api/v1/subscriptions/ai-detect',
    { needs: 'edit', takes: BillDetectionRequest },
    async ({ book, user }) => {
      await detectBills(database, book, formatLocalDate())
      return { items: await listCurrent(book), quota: readQuota(database, user.id) }
    },
  )

  serve(
    app,
    'POST /api/v1/subscriptions',
    { needs: 'edit', once: true, takes: RecurringBillRequest },
    ({ book, body }) => change(book, () => enterBill(database, book, body)),
  )
  serve(
    app,
    'PATCH /api/v1/subscriptions/:id',
    { needs: 'edit', takes: RecurringBillPatch },
    ({ book, params, body }) => change(book, () => changeBill(database, book, params.id, body)),
  )
  serve(app, 'DELETE /api/v1/subscriptions/:id', { needs: 'edit' }, ({ book, params }) =>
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
