import { formatLocalMonth } from '@/ledger/calendar'
import { SettlementQuestion, SettleRequest } from '@/protocol/settlement'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { reportOf } from './report'
import { settle } from './settle'
import { settlementOf } from './settlement'

/** Who paid, and who owes whom. */
export function settlementRoutes(app: App, { database }: Household) {
  serve(
    app,
    'GET /api/books/:book_id/settlement',
    { needs: 'view', asks: SettlementQuestion },
    ({ book, query }) => {
      const { month = formatLocalMonth() } = query
      return reportOf(settlementOf(database, book.id, month), book.currency)
    },
  )

  serve(
    app,
    'POST /api/books/:book_id/settle',
    { needs: 'add', once: true, takes: SettleRequest },
    ({ book, body }) => {
      settle(database, book, body)
      return { message: '已记下这笔结清' }
    },
  )
}
