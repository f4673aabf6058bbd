import { groupEntriesByDay } from '@/ledger/day-groups'
import { PasswordQuestion } from '@/protocol/people'
import { ExportQuestion, Migration, MonthQuestion, SearchQuestion } from '@/protocol/records'
import { openJournal } from '../journal/journal'
import type { Household } from '../household'
import { confirmPassword } from '../people/profile'
import { inTurns } from '../requests/in-turns'
import { serve, type App } from '../requests/serve'
import { clearRecords } from './clear-records'
import { migrateAccount, migrateCategory } from './migrate'
import { OF_DAYS, readInPieces } from './portions'
import { makeReadable } from './readable'
import { openRecycleBin } from './recycle-bin'
import { openRecordSearch } from './search'
import { writeStatement } from './statement'

export function recordRoutes(app: App, { database, trials }: Household) {
  const searchRecords = openRecordSearch(database)

  serve(
    app,
    'GET /api/transactions/month',
    { needs: 'view', asks: MonthQuestion },
    async ({ book, query: { year_month } }) => {
      const rows = await inTurns(readInPieces(database, book, OF_DAYS, year_month, `${year_month}~`))
      return { year_month, days: groupEntriesByDay(rows) }
    },
  )

  serve(
    app,
    'GET /api/transactions/search',
    { needs: 'view', asks: SearchQuestion },
    async ({ book, query }) => ({ data: await searchRecords(book, query) }),
  )

  serve(
    app,
    'POST /api/transactions/action/clear-all',
    { needs: 'clear', takes: PasswordQuestion },
    async ({ book, body, user, login }) => {
      await confirmPassword(trials, { login, user }, body.password)
      await clearRecords(database, book)
      return { message: `「${book.name}」的记账流水已清空` }
    },
  )

  serve(app, 'GET /api/transactions/deleted', { needs: 'view' }, async ({ book }) => ({
    data: makeReadable(openJournal(database, book), await openRecycleBin(database, book).list()),
  }))

  serve(app, 'POST /api/transactions/restore/:record', { needs: 'delete' }, ({ book, params }) => {
    openRecycleBin(database, book).restore(params.record)
    return { message: '已恢复这笔流水' }
  })

  serve(app, 'POST /api/transactions/restore-all', { needs: 'delete' }, async ({ book }) => {
    const { restored, kept } = await openRecycleBin(database, book).restoreAll()
    const outcome = restored ? `已恢复 ${restored} 笔流水` : '回收站里已经没有可以恢复的流水'
    return { message: kept ? `${outcome}；${kept} 笔没有恢复，因为后来已经另行结清或重新导入` : outcome }
  })

  serve(
    app,
    'POST /api/transactions/batch-migrate',
    { needs: 'edit', takes: Migration },
    async ({ book, body }) => {
      const { moved, kept } =
        'source_category_id' in body
          ? await migrateCategory(database, book, body)
          : await migrateAccount(database, book, body)
      const outcome = moved ? `已平移 ${moved} 笔流水` : '没有需要平移的流水'
      return { message: kept ? `${outcome}；这两个账户之间的 ${kept} 笔转账保持不变` : outcome }
    },
  )

  serve(
    app,
    'GET /api/transactions/export/csv',
    { needs: 'export', asks: ExportQuestion },
    async ({ book, query }, reply) => {
      const { csv, count } = await inTurns(writeStatement(database, book, query))
      return reply.type('text/csv; charset=utf-8').header('x-export-count', count).send(csv)
    },
  )
}
