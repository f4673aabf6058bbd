import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionRow } from '@/ledger/types'
import type { Accounts } from './accounts'
import type { Book } from './book'
import type { Device } from './device'
import type { Witness } from './line'
import type { Memberships } from './membership'
import { moneyIn, type Model, type Sent } from './model'
import { readEntries } from './screen'
import type { Reply, Request } from './server'
import { followServer } from './server-work'
import type { World } from './world'

/** Compares what the server answers with what the model expects, and with what its reader may know. */
export function watchReplies(
  world: World,
  model: Model,
  memberships: Memberships,
  accounts: Accounts,
): Witness {
  const { story } = world
  const { rightsOf } = memberships
  const follow = followServer(world, model, memberships)

  function check(device: Device, { path, body }: Request, reply: Reply) {
    // It was still on its way when its sender signed out.
    if (reply.status === 401) return
    for (const [id, book] of model.books) {
      if (!rightsOf(device.owner, id)) checkSecret(book, `${device.owner.name} asks for ${path}`, reply)
      if (!model.isOver) checkCleared(book, reply)
    }
    if (reply.status !== 200) return
    if (path.startsWith('/api/sync/cancel-mutations') && !model.isOver) {
      for (const event of eventsIn(body)) model.calledOff(device, sentOf(event))
    }
    if (path.startsWith('/api/sync/batch-push')) checkVerdicts(device, eventsIn(body), reply)
  }

  function checkVerdicts(device: Device, events: OutboxEvent[], { body }: Reply) {
    const { rejected } = JSON.parse(body).data
    for (const event of events) {
      const sent = sentOf(event)
      const { book, thing, syncId } = sent
      const refusal = rejected.find((other: { sync_id: string }) => other.sync_id === syncId)
      const answer = refusal ? `refuses (${refusal.message})` : 'books'
      story.tell('server', answer, device.name, event.action, thing, syncId)
      if (model.isOver) {
        if (event.action === 'DELETE') model.givenUp.add(thing)
        continue
      }
      const expected = model.arrived(device, sent, rightsOf(device.owner, book))
      const verdict = refusal ? (refusal.code === 'BOOK_LEFT' ? 'left' : 'refused') : 'booked'
      if (expected !== verdict) throw new Error(`${thing} should be ${expected}.`)
    }
  }

  return async (device, request, answer) => {
    const isTooLate = accounts.comesTooLate(request)
    const reply = await follow(device.owner, request, answer)
    if (reply && isTooLate && reply.status !== 401) {
      throw new Error(`With a login that was ended ${device.owner.name} still comes to ${request.path}.`)
    }
    if (reply) check(device, request, reply)
    return reply
  }
}

const eventsIn = (body: Request['body']): OutboxEvent[] => JSON.parse(body as string).events

/** Nothing of a book reaches those who are not in it. */
function checkSecret({ versions, labels }: Book, what: string, { body }: Reply) {
  const told = [...versions.keys(), ...labels.keys()].find((thing) => body.includes(thing))
  if (told) throw new Error(`When ${what}, the answer tells of ${told}.`)
}

/** Of a record that was cleared nobody learns more than that it is gone. */
function checkCleared({ cleared }: Book, { body }: Reply) {
  const named = [...cleared].filter((thing) => body.includes(thing))
  if (!named.length) return
  JSON.parse(body, (_, value) => {
    const thing = named.find((id) => value?.id === id || value?.batch_id === id)
    if (thing && 'notes' in value) throw new Error(`${thing} was cleared, and can still be read.`)
    return value
  })
}

export function sentOf({ sync_id, entity_type, action, payload }: OutboxEvent): Sent {
  const sent = { book: payload.book_id, syncId: sync_id }
  if (entity_type === 'account_adjust') return { ...sent, thing: moneyIn(payload.account_id) }
  const row = payload as TransactionRow
  const isAutomatic =
    action === 'CREATE' && ['SCHEDULED', 'AUTOMATION_NOTIFICATION'].includes(row.source_type!)
  const thing = row.batch_id || row.id
  return { ...sent, thing, recorded: isAutomatic ? readEntries([row]).get(thing) : undefined }
}
