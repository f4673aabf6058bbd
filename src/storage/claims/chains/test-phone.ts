import type { EntryChange, OutboxAction } from '@/ledger/outbox-event'
import type { TransactionPayload } from '@/ledger/types'
import type { Device } from '../../../../server/testing/device'
import { acknowledge } from '../../changes/acknowledge'
import { mutate } from '../../changes/mutate'
import { eventEntityIds } from '../../changes/outbox-order'
import { offlineClaimState, type LocalBookState } from '../../conflicts/book-state'
import { applyDelta } from '../../mirror/delta'
import { toPushedEvent } from '../../push-batch'
import { LocalStore } from '../../store/store'
import { change } from '../../store/test-ledger'
import type { OfflineRecoveryEvidence } from '../evidence'

/** What becomes of a change: whether it arrives, whether the phone hears of that, and whether it reads the feed then. */
export type Fate = 'lost' | 'called off' | 'booked' | 'answered' | 'told'

export type Phone = Awaited<ReturnType<typeof openPhone>>

/** A phone that writes its changes like any other, with a real server behind it. It knows the book from `since` on. */
export async function openPhone({ bookId, push, pull, person }: Device, since = 0) {
  const store = new LocalStore(crypto.randomUUID())

  async function look() {
    const changes = await pull(since)
    await applyDelta(store, bookId, changes, changes.at(-1)?.seq ?? since)
  }

  async function write(
    action: OutboxAction,
    payload: Partial<TransactionPayload> | Partial<EntryChange>,
    fate: Fate = 'lost',
    entity: 'transaction' | 'category' = 'transaction',
  ) {
    const event = change(action, { ...payload, book_id: bookId }, entity, { book_id: bookId })
    await mutate(store, event)
    const sent = toPushedEvent(event)
    if (fate === 'lost' || event.replayed) return
    if (fate === 'called off') {
      await person.post('/api/sync/cancel-mutations', { book_id: bookId, events: [sent] })
      return
    }
    const { rejected } = await push(sent)
    if (rejected.length) throw new Error(JSON.stringify(rejected))
    if (fate !== 'booked') await acknowledge(store, [event.sync_id])
    if (fate === 'told') await look()
  }

  /** What a package would hold of the book. */
  const state = async (): Promise<LocalBookState> =>
    JSON.parse(JSON.stringify(await offlineClaimState(store, bookId)))

  await look()
  return { look, write, state }
}

/** What the server knows of the changes that a phone has left. */
export async function askServer(
  { person, bookId }: Device,
  { events }: Pick<LocalBookState, 'events'>,
): Promise<OfflineRecoveryEvidence> {
  const ask = async (about: string, question: object) =>
    (await person.post(`/api/sync/${about}`, { book_id: bookId, ...question })).body
  const { results } = await ask('mutation-status', {
    events: events.map(toPushedEvent),
    include_transfer_history: true,
  })
  const { data: snapshot } = await ask('recovery-snapshot', {
    transaction_ids: events.flatMap(eventEntityIds),
    batch_ids: events.flatMap(({ payload }) => ('batch_id' in payload && payload.batch_id) || []),
  })
  return { user_id: person.user.id, results, snapshot }
}
