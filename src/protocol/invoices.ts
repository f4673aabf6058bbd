import { Type, type Static } from 'typebox'
import { ZeroOrOne } from './fields'

const Words = Type.String({ maxLength: 255, otherwise: '内容太长，请缩短到 255 个字以内' })

/** What a seller needs to write an invoice. */
export type InvoiceFields = Static<typeof InvoiceFields>
export const InvoiceFields = Type.Object({
  title_type: Type.Enum(['COMPANY', 'PERSONAL']),
  name: Type.String({ pattern: '\\S', maxLength: 255, otherwise: '请输入发票抬头名称，最多 255 个字' }),
  tax_no: Words,
  address_phone: Words,
  bank_account: Words,
  is_default: ZeroOrOne,
})

export interface InvoiceTitle extends InvoiceFields {
  id: string
}
