import type { TransactionRow } from '@/ledger/types'
import type { Journal } from '../journal/journal'
import { isTransferLeg } from '../sync/book-transfer'

const isIncoming = (row: TransactionRow) => isTransferLeg(row) && Boolean(row.business_kind?.endsWith('_IN'))

const isOutgoing = (row: TransactionRow) => isTransferLeg(row) && !isIncoming(row)

/**
 * Records for the eye: with the names that their category and account bear now, or bore last, and each transfer once, with
 * both accounts.
 */
export function makeReadable(journal: Journal, rows: TransactionRow[]): TransactionRow[] {
  const nameRow = rowNamer(journal)
  const named = rows.map(nameRow)
  const incoming = new Map(named.filter(isIncoming).map((row) => [row.batch_id, row]))
  const outgoing = new Set(named.filter(isOutgoing).map(({ batch_id }) => batch_id))
  return named
    .filter((row) => !isIncoming(row) || !outgoing.has(row.batch_id))
    .map((row) => {
      const other = isOutgoing(row) && incoming.get(row.batch_id)
      return other ? { ...row, account_name: `${row.account_name} → ${other.account_name}` } : row
    })
}

function rowNamer(journal: Journal) {
  const categories = remember((id) => journal.find('category', id)?.row)
  const accounts = remember((id) => journal.find('account', id)?.row)
  return (row: TransactionRow): TransactionRow => {
    const category = categories(row.category_id)
    return {
      ...row,
      category_name: category?.name ?? row.category_name,
      category_icon: category?.icon_key ?? row.category_icon,
      account_name: accounts(row.account_id)?.name ?? row.account_name,
    }
  }
}

function remember<Entry>(find: (id: string) => Entry | undefined) {
  const known = new Map<string, Entry | undefined>()
  return (id?: string | null) => {
    if (!id) return undefined
    if (!known.has(id)) known.set(id, find(id))
    return known.get(id)
  }
}
