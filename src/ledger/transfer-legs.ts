import type { TransactionRow } from './types'

// Money that moves between two accounts leaves a record in each of them, with one `batch_id`.

export const isTransferLeg = (row: TransactionRow) => row.type === 'TRANSFER' && Boolean(row.batch_id)

/** Names what a record is a part of: the two of a transfer are one deed. */
export const deedOf = (row: TransactionRow) => (isTransferLeg(row) ? row.batch_id! : row.id)

export const isIncomingLeg = (row: TransactionRow) =>
  isTransferLeg(row) && Boolean(row.business_kind?.endsWith('_IN'))

/** What the bank of its account calls a record: half of a transfer is a payment to it. */
export const directionOf = (row: TransactionRow) =>
  isIncomingLeg(row) ? 'INCOME' : isTransferLeg(row) ? 'EXPENSE' : row.type

/** How many things were recorded: a transfer is one, though it stands in both accounts. */
export const countDeeds = (rows: TransactionRow[]) => rows.filter((row) => !isIncomingLeg(row)).length

/** Both accounts of each transfer, by its batch: 招商银行 → 微信. */
export function transferRoutes(
  rows: TransactionRow[],
  nameOf = ({ account_name }: TransactionRow) => account_name,
): Map<string, string> {
  const incoming = new Map(rows.filter(isIncomingLeg).map((row) => [row.batch_id, row]))
  return new Map(
    rows.flatMap((row) => {
      const other = isTransferLeg(row) && !isIncomingLeg(row) && incoming.get(row.batch_id)
      return other ? [[row.batch_id!, `${nameOf(row)} → ${nameOf(other)}`]] : []
    }),
  )
}
