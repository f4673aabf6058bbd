import type { InvoiceFields } from '@/protocol/invoices'

export const TYPES = { COMPANY: '企业', PERSONAL: '个人/非企业' }

/** All that a seller needs, to be pasted as it is. */
export const invoicingText = ({ name, tax_no, address_phone, bank_account }: InvoiceFields) =>
  [
    `【发票抬头】${name}`,
    tax_no && `【税号】${tax_no}`,
    address_phone && `【地址电话】${address_phone}`,
    bank_account && `【开户银行及账号】${bank_account}`,
  ]
    .filter(Boolean)
    .join('\n')
