/*
 * Times saving a record through the application beside a bare IndexedDB transaction over the same
 * stores. One real save comes first and supplies the row and the event that the bare writes copy.
 */
import { createTransaction } from '@/link/records/entries'
import { getActiveBookId } from '@/storage/active-book'
import { listOutbox } from '@/storage/outbox'
import { META_CHANGES } from '@/storage/store/schema'
import { getActiveRow } from '@/storage/views'
import { openBareDatabase, writeBare } from './bare'
import { compare } from './measure'
import { intentKey } from '@/storage/store/meta-keys'

/** Saving one record until the views hold it, beside a bare transaction that writes the same records. */
export async function saveRecords(rounds: number) {
  const database = await openBareDatabase()
  const input = { type: 'EXPENSE', amount: '12.50', trans_date: '2027-01-01', notes: '豆浆油条' } as const
  const { id } = await createTransaction(input)
  const row = getActiveRow(id)
  // Takes the newest outbox entry, so it must be read before anything else is queued.
  const event = listOutbox().at(-1)
  const book = getActiveBookId()

  const saveBare = () =>
    writeBare(
      database,
      ['transactions', 'outbox', 'meta', META_CHANGES],
      (transactions, outbox, meta, changes) => {
        // A fresh id makes row, event and intent new entries in each round. The counter and the
        // head keep fixed keys and are overwritten.
        const next = crypto.randomUUID()
        const intent = intentKey(book, 'transaction', next)
        transactions!.put({ ...row, id: next })
        outbox!.put({ ...event, sync_id: next })
        meta!.put({ key: 'outbox_seq', value: 1 })
        meta!.put({ key: intent, value: { row } })
        changes!.put({ id: 'head', token: next, previous: id, keys: ['outbox_seq', intent] })
      },
    )
  return compare(rounds, () => createTransaction(input), saveBare)
}
