import { randomUUID } from 'node:crypto'
import { formatMinorUnits } from '@/ledger/money'
import type { OutboxAction, OutboxEntity } from '@/ledger/outbox-event'
import type { AccountRow, TransactionPayload } from '@/ledger/types'
import type { Person } from './household'

export type SentEvent = ReturnType<Device['event']>
export type Device = Awaited<ReturnType<typeof openDevice>>

interface Change {
  seq: number
  entity_type: string
  entity_id: string
  action: string
  payload: any
  client_mutation_id: string | null
}

/** Speaks the sync protocol for one person and one book, as a device of theirs would. */
export async function openDevice(person: Person, bookId = person.bookId, currency = 'CNY') {
  const accounts: AccountRow[] = (await person.get(`/api/accounts?book_id=${bookId}`)).body

  function event(entity_type: OutboxEntity, action: OutboxAction, payload: object) {
    const sent = { book_id: bookId, ...payload }
    return { sync_id: randomUUID(), action, entity_type, payload: sent, client_timestamp: 1_780_000_000_000 }
  }

  function record(fields: Partial<TransactionPayload> = {}): TransactionPayload {
    const amount_minor = fields.amount_minor ?? 1250
    return {
      id: randomUUID(),
      book_id: bookId,
      type: 'EXPENSE',
      currency,
      amount: formatMinorUnits(amount_minor, currency),
      amount_minor,
      trans_date: '2026-05-01',
      trans_time: '08:30:00',
      account_id: accounts[0]!.id,
      category_id: null,
      notes: '早餐',
      version: 1,
      sync_status: 'pending',
      ...fields,
    }
  }

  function transfer(fields: Partial<TransactionPayload> = {}): TransactionPayload {
    const id = randomUUID()
    const incoming = randomUUID()
    return record({
      id,
      type: 'TRANSFER',
      business_kind: 'TRANSFER_OUT',
      batch_id: randomUUID(),
      transfer: { id: incoming, account_id: accounts[1]!.id, account_name: accounts[1]!.name },
      related_ids: [id, incoming],
      ...fields,
    })
  }

  const push = async (...events: object[]) => {
    const { status, body } = await person.post('/api/sync/batch-push', { events })
    if (status !== 200) throw new Error(`${status} ${JSON.stringify(body)}`)
    const { processed_sync_ids, rejected } = body.data
    return {
      processed: processed_sync_ids as string[],
      codes: rejected.map(({ code }: any) => code),
      rejected,
    }
  }

  /** Everything that happened in the book after `since`. */
  async function pull(since = 0): Promise<Change[]> {
    const path = `/api/sync/delta?book_id=${bookId}&since_seq=${since}`
    const { changes, latest_seq, has_more } = (await person.get(path)).body.data
    return has_more ? [...changes, ...(await pull(latest_seq))] : changes
  }

  const latestSeq = async () => (await pull()).at(-1)?.seq ?? 0

  async function balances(): Promise<(number | undefined)[]> {
    const { body } = await person.get(`/api/accounts?book_id=${bookId}`)
    return (body as AccountRow[]).map(({ current_balance }) => current_balance)
  }

  return { person, bookId, accounts, event, record, transfer, push, pull, latestSeq, balances }
}
