import { InvoiceFields, type InvoiceTitle } from '@/protocol/invoices'
import type { Database } from '../database/database'
import { names, takes, type App } from '../requests/routes'
import { openInvoiceTitles } from './titles'

export function invoiceRoutes(app: App, database: Database) {
  app.get('/api/invoices', ({ user }): InvoiceTitle[] => openInvoiceTitles(database, user.id).list())

  app.post('/api/invoices', takes(InvoiceFields), ({ user, body }) => {
    openInvoiceTitles(database, user.id).add(body)
    return { message: '发票抬头已添加' }
  })

  app.put('/api/invoices/:id', takes(InvoiceFields, 'id'), ({ user, params, body }) => {
    openInvoiceTitles(database, user.id).change(params.id, body)
    return { message: '发票抬头已更新' }
  })

  app.delete('/api/invoices/:id', names('id'), ({ user, params }) => {
    openInvoiceTitles(database, user.id).remove(params.id)
    return { message: '发票抬头已删除' }
  })

  app.post('/api/invoices/:id/set-default', names('id'), ({ user, params }) => {
    openInvoiceTitles(database, user.id).makeDefault(params.id)
    return { message: '已设为默认抬头' }
  })
}
