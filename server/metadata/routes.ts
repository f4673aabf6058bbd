import { listAccounts } from '../accounting/accounts'
import { inOrder } from '../journal/in-order'
import { openJournal } from '../journal/journal'
import type { Household } from '../household'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { resetCategories } from './reset-categories'

/** The lists of a book's categories and accounts, each with the book's sequence at which it was read, and the server's past. */
export function metadataRoutes(app: App, { database, pasts }: Household) {
  serve(app, 'GET /api/categories', { needs: 'view' }, ({ book }, reply) => {
    reply.header('x-coinquill-metadata-seq', book.seq).header('x-coinquill-past', pasts.present())
    return inOrder(openJournal(database, book).listLive('category'))
  })

  serve(app, 'POST /api/categories/reset-to-master', { needs: 'edit' }, ({ book }) => {
    const message = database.transaction(() => resetCategories(openJournal(database, book), book.id))
    return { message }
  })

  serve(app, 'GET /api/accounts', { needs: 'view' }, ({ book }, reply) => {
    reply.header('x-coinquill-metadata-seq', book.seq).header('x-coinquill-past', pasts.present())
    return inOrder(listAccounts(database, book))
  })

  serve(app, 'GET /api/accounts/:account/detail', { needs: 'view' }, ({ book, params }) => {
    const account = listAccounts(database, book).find(({ id }) => id === params.account)
    if (!account) throw new Refusal(404, '账户不存在或已删除')
    return account
  })
}
