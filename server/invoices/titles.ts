import { randomUUID } from 'node:crypto'
import type { InvoiceFields, InvoiceTitle } from '@/protocol/invoices'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'

interface Stored extends Pick<InvoiceTitle, 'id' | 'is_default'> {
  title: string
}

/** The invoice titles of a person, whatever book is open. At most one is the default, and it comes first. */
export function openInvoiceTitles(database: Database, userId: string) {
  const list = (): InvoiceTitle[] =>
    database
      .all<Stored>(
        `SELECT id, title, is_default FROM invoice_titles WHERE user_id = ?
         ORDER BY is_default DESC, created_at, rowid`,
        userId,
      )
      .map(({ title, ...stored }) => ({ ...JSON.parse(title), ...stored }))

  function add(fields: InvoiceFields) {
    const id = randomUUID()
    database.transaction(() => {
      database.run(
        `INSERT INTO invoice_titles (id, user_id, title, created_at) VALUES (?, ?, '{}', ?)`,
        id,
        userId,
        new Date().toISOString(),
      )
      change(id, fields)
    })
  }

  function change(
    id: string,
    { title_type, name, tax_no, address_phone, bank_account, is_default }: InvoiceFields,
  ) {
    assertOwn(id)
    const title = JSON.stringify({ title_type, name, tax_no, address_phone, bank_account })
    database.transaction(() => {
      database.run('UPDATE invoice_titles SET title = ?, is_default = 0 WHERE id = ?', title, id)
      if (is_default) makeDefault(id)
    })
  }

  function makeDefault(id: string) {
    assertOwn(id)
    database.run('UPDATE invoice_titles SET is_default = (id = ?) WHERE user_id = ?', id, userId)
  }

  function remove(id: string) {
    database.run('DELETE FROM invoice_titles WHERE id = ? AND user_id = ?', id, userId)
  }

  function assertOwn(id: string) {
    const own = database.get('SELECT 1 FROM invoice_titles WHERE id = ? AND user_id = ?', id, userId)
    if (!own) throw new Refusal(404, '这个发票抬头已经不在了')
  }

  return { list, add, change, makeDefault, remove }
}
