import type { InvoiceFields, InvoiceTitle } from '@/protocol/invoices'
import type { Outcome } from '@/protocol/records'
import { serverPath } from '../requests/addresses'
import { askServer, detailOr, get, post, remove } from '../requests/ask-server'
import { sessionFetch } from '../requests/session-fetch'

// They belong to the person, and only the server has them.

export const fetchInvoiceTitles = () =>
  askServer<InvoiceTitle[]>(sessionFetch, get('/api/invoices'), '获取发票抬头列表失败')

export const createInvoiceTitle = (title: InvoiceFields) =>
  askServer<Outcome>(sessionFetch, post<InvoiceFields>('/api/invoices', title), detailOr('创建发票抬头失败'))

export const updateInvoiceTitle = (id: string, title: InvoiceFields) =>
  askServer<Outcome>(
    sessionFetch,
    { ...post<InvoiceFields>(serverPath`/api/invoices/${id}`, title), method: 'PUT' },
    detailOr('更新发票抬头失败'),
  )

export const deleteInvoiceTitle = (id: string) =>
  askServer<Outcome>(sessionFetch, remove(serverPath`/api/invoices/${id}`), '删除发票抬头失败')

export const setDefaultInvoiceTitle = (id: string) =>
  askServer<Outcome>(sessionFetch, post(serverPath`/api/invoices/${id}/set-default`), '设置默认抬头失败')
