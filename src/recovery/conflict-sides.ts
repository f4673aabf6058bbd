import { isDeletedRow } from '@/ledger/records'
import { entryTags } from '@/ledger/tags'
import type { OutboxAction, OutboxEntity, OutboxEvent } from '@/ledger/outbox-event'
import type { ConflictGroup } from '@/storage/conflicts/conflict-groups'
import { eventEntityIds } from '@/storage/changes/outbox-order'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { amountText, balanceText, dayText, NOTHING, plainText, type Side } from './side-texts'

/** One line of the comparison. */
export interface ComparedField {
  label: string
  local: string
  server: string
  differs: boolean
}

/** The name of a field, or what makes its text, and whether it is shown although both sides agree. */
type Field = [label: string, source: string | ((side: Side) => string), always?: true]

const FIELDS: Record<OutboxEntity, Field[]> = {
  transaction: [
    ['金额', amountText, true],
    ['日期', ({ trans_date }) => dayText(trans_date), true],
    ['时间', 'trans_time'],
    ['分类', 'category_name'],
    ['账户', 'account_name'],
    ['标签', (side) => entryTags(side).join(' ') || NOTHING],
    ['备注', 'notes', true],
  ],
  category: [
    ['名称', 'name', true],
    ['图标', 'icon_key'],
    ['排序', 'sort_order'],
  ],
  account: [
    ['名称', 'name', true],
    ['说明', 'sub_title'],
    ['卡号', 'card_number'],
    ['图标', 'icon'],
    ['排序', 'sort_order'],
  ],
  account_adjust: [
    ['余额', balanceText, true],
    ['备注', 'remark', true],
  ],
}

const SHARED_BY_BOTH_LEGS = ['amount', 'trans_date', 'trans_time', 'notes', 'tag', 'tags']

export function serverSide(
  { entity_type }: ConflictGroup,
  id: string,
  snapshot?: RecoverySnapshot,
): Side | undefined {
  if (!snapshot) return undefined
  const { transactions, categories, accounts, book } = snapshot
  const lists: Record<OutboxEntity, Side[]> = {
    transaction: transactions,
    category: categories,
    account: accounts,
    account_adjust: accounts,
  }
  const side = lists[entity_type].find((entry) => entry.id === id)
  return side && { ...side, currency: side.currency ?? book.currency }
}

/** The server's state, or else the one that was changed, with all changes of this device laid over it. */
export function localSide(group: ConflictGroup, id: string, server?: Side): Side | undefined {
  const events = group.events.filter((event) => concerns(event, id))
  const first: Side | undefined = events[0]?.payload
  const base = server ?? first?.base ?? first
  const changes = events.filter(({ action }) => action !== 'DELETE').map((event) => changeOf(event, id))
  return base && Object.assign({}, base, ...changes)
}

export const lastAction = (group: ConflictGroup, id: string): OutboxAction =>
  group.events.filter((event) => concerns(event, id)).at(-1)?.action ?? 'UPDATE'

/** Why the server did not take a change, in its own words. */
export function refusalOf({ events }: ConflictGroup): string | undefined {
  const refusals = events.map(({ rejection }) => (rejection as Side)?.detail ?? rejection?.message)
  const first = refusals.find(Boolean)
  return typeof first === 'string' ? first : undefined
}

/** Deleted on this device, and deleted there by someone else. */
export function isSettledBothWays(group: ConflictGroup, snapshot?: RecoverySnapshot): boolean {
  const [id = ''] = group.entity_ids
  const server = serverSide(group, id, snapshot)
  return (
    group.entity_type === 'transaction' &&
    lastAction(group, id) === 'DELETE' &&
    server !== undefined &&
    isDeletedRow(server)
  )
}

export function compareSides(kind: OutboxEntity, local: Side = {}, server?: Side): ComparedField[] {
  return FIELDS[kind].flatMap(([label, source, always]) => {
    const read = (side: Side) => (typeof source === 'string' ? plainText(side[source]) : source(side))
    const field = { label, local: read(local), server: server ? read(server) : NOTHING }
    const differs = server !== undefined && field.local !== field.server
    return always || differs ? { ...field, differs } : []
  })
}

const concerns = (event: OutboxEvent, id: string) => eventEntityIds(event).includes(id)

function changeOf({ payload, intent }: { payload: Side; intent?: Side }, id: string): Side {
  if (payload.orders) return payload.orders.find((order: Side) => order.id === id)
  const change: Side = payload.data ?? intent ?? payload
  const isOtherLeg = payload.related_ids && payload.id !== id
  if (!isOtherLeg) return change
  return Object.fromEntries(Object.entries(change).filter(([field]) => SHARED_BY_BOTH_LEGS.includes(field)))
}
