import { formatLocalMonth } from '@/ledger/calendar'
import { SettlementQuestion, SettleRequest, type SettlementReport } from '@/protocol/settlement'
import type { Database } from '../database/database'
import { asks, needs, takes, type App } from '../requests/routes'
import { reportOf } from './report'
import { settle } from './settle'
import { settlementOf } from './settlement'

/** Who paid, and who owes whom. */
export function settlementRoutes(app: App, database: Database) {
  app.get('/api/books/:book_id/settlement', asks(SettlementQuestion), ({ book, query }): SettlementReport => {
    const { month = formatLocalMonth() } = query
    return reportOf(settlementOf(database, book.id, month), book.currency)
  })

  app.post('/api/books/:book_id/settle', needs('add', takes(SettleRequest)), ({ book, body }) => {
    database.transaction(() => settle(database, book, body))
    return { message: '已记下这笔结清' }
  })
}
