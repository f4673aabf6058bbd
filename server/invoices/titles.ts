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
    database.transaction(() => {
      const query = 'SELECT id FROM invoice_titles WHERE user_id = ? AND title = ?'
      // Whoever got no answer presses again, and means the same title.
      const known = database.get<{ id: string }>(query, userId, write(fields))
      const id = known?.id ?? randomUUID()
      if (!known) {
        database.run(
          'INSERT INTO invoice_titles (id, user_id, title, created_at) VALUES (?, ?, ?, ?)',
          id,
          userId,
          write(fields),
          new Date().toISOString(),
        )
      }
      if (fields.is_default) makeDefault(id)
    })
  }

  function change(id: string, fields: InvoiceFields) {
    assertOwn(id)
    database.transaction(() => {
      database.run('UPDATE invoice_titles SET title = ?, is_default = 0 WHERE id = ?', write(fields), id)
      if (fields.is_default) makeDefault(id)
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
    if (!own) throw new Refusal(404, '这个发票抬头已不存在')
  }

  return { list, add, change, makeDefault, remove }
}

const write = ({ title_type, name, tax_no, address_phone, bank_account }: InvoiceFields) =>
  JSON.stringify({ title_type, name, tax_no, address_phone, bank_account })
