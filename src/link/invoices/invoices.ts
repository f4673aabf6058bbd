import type { InvoiceFields } from '@/protocol/invoices'
import { ask } from '../requests/ask'

// They belong to the person, and only the server has them.

export const fetchInvoiceTitles = () => ask('GET /api/invoices', {}, '获取发票抬头列表失败')

export const createInvoiceTitle = (body: InvoiceFields) =>
  ask('POST /api/invoices', { body }, '创建发票抬头失败')

export const updateInvoiceTitle = (id: string, body: InvoiceFields) =>
  ask('PUT /api/invoices/:id', { id, body }, '更新发票抬头失败')

export const deleteInvoiceTitle = (id: string) => ask('DELETE /api/invoices/:id', { id }, '删除发票抬头失败')

export const setDefaultInvoiceTitle = (id: string) =>
  ask('POST /api/invoices/:id/set-default', { id }, '设置默认抬头失败')
