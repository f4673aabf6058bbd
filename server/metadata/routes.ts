import type { ProjectedAccount } from '@/ledger/assets/asset-summary'
import type { CategoryRow } from '@/ledger/types'
import { listAccounts } from '../accounting/accounts'
import { openJournal } from '../books/journal'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { names, needs, type App } from '../requests/routes'
import { resetCategories } from './reset-categories'

/** The lists of a book's categories and accounts, each with the book's sequence at which it was read. */
export function metadataRoutes(app: App, database: Database) {
  app.get('/api/categories', ({ book }, reply): CategoryRow[] => {
    reply.header('x-coinquill-metadata-seq', book.seq)
    return inOrder(openJournal(database, book).listLive('category'))
  })

  app.post('/api/categories/reset-to-master', needs('edit'), ({ book }) => {
    const message = database.transaction(() => resetCategories(openJournal(database, book), book.id))
    return { message }
  })

  app.get('/api/accounts', ({ book }, reply): ProjectedAccount[] => {
    reply.header('x-coinquill-metadata-seq', book.seq)
    return inOrder(listAccounts(database, book))
  })

  app.get('/api/accounts/:account/detail', names('account'), ({ book, params }): ProjectedAccount => {
    const account = listAccounts(database, book).find(({ id }) => id === params.account)
    if (!account) throw new Refusal(404, '账户不存在或已删除')
    return account
  })
}

const inOrder = <Row extends { sort_order?: number }>(rows: Row[]) =>
  [...rows].sort((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0))
