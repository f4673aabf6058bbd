import { InvoiceFields } from '@/protocol/invoices'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { openInvoiceTitles } from './titles'

export function invoiceRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/invoices', {}, ({ user }) => openInvoiceTitles(database, user.id).list())

  serve(app, 'POST /api/invoices', { takes: InvoiceFields }, ({ user, body }) => {
    openInvoiceTitles(database, user.id).add(body)
    return { message: '发票抬头已添加' }
  })

  serve(app, 'PUT /api/invoices/:id', { takes: InvoiceFields }, ({ user, params, body }) => {
    openInvoiceTitles(database, user.id).change(params.id, body)
    return { message: '发票抬头已更新' }
  })

  serve(app, 'DELETE /api/invoices/:id', {}, ({ user, params }) => {
    openInvoiceTitles(database, user.id).remove(params.id)
    return { message: '发票抬头已删除' }
  })

  serve(app, 'POST /api/invoices/:id/set-default', {}, ({ user, params }) => {
    openInvoiceTitles(database, user.id).makeDefault(params.id)
    return { message: '已设为默认抬头' }
  })
}
