import { isDeletedRow } from '@/ledger/records'
import { entryTags } from '@/ledger/tags'
import type { OutboxAction, OutboxEntity, OutboxEvent } from '@/ledger/outbox-event'
import type { ConflictGroup } from '@/storage/conflicts/conflict-groups'
import { eventEntityIds } from '@/storage/changes/outbox-order'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { imagesOf } from './package/manifest'
import { amountText, balanceText, dayText, NOTHING, plainText, type Side } from './side-texts'

/** One line of the comparison. */
export interface ComparedField {
  label: string
  /** An amount stands large. */
  isFigure: boolean
  local: string
  server: string
  /** What the server said before, if it has changed its mind. */
  formerServer?: string
  differs: boolean
}

/** The name of a field, or what makes its text. The first one tells what a side is about. */
type Field = [label: string, source: string | ((side: Side, local: Side) => string)]

const FIELDS: Record<OutboxEntity, Field[]> = {
  transaction: [
    ['金额', amountText],
    ['日期', ({ trans_date }) => dayText(trans_date)],
    ['时间', 'trans_time'],
    ['分类', 'category_name'],
    ['账户', 'account_name'],
    ['标签', (side) => entryTags(side).join(' ') || NOTHING],
    ['备注', 'notes'],
    ['凭证', receiptsText],
  ],
  category: [
    ['名称', 'name'],
    ['图标', 'icon_key'],
    ['排序', 'sort_order'],
  ],
  account: [
    ['名称', 'name'],
    ['说明', 'sub_title'],
    ['卡号', 'card_number'],
    ['图标', 'icon'],
    ['排序', 'sort_order'],
  ],
  account_adjust: [
    ['余额', balanceText],
    ['备注', 'remark'],
  ],
}

/** The server may have as many, and others. */
function receiptsText({ images }: Side, local: Side): string {
  const [shown, here] = [imagesOf(images), imagesOf(local.images)]
  if (!shown.length) return NOTHING
  const areOthers = shown.length === here.length && shown.some((image) => !here.includes(image))
  return `${shown.length} 张${areOthers ? '（不同）' : ''}`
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

interface Seen {
  snapshot?: RecoverySnapshot
  /** What the server said before. */
  former?: RecoverySnapshot
  /** What a person puts right in the version of this device. */
  corrections?: Side
}

/** What the two versions of a group differ in, or else what they are about. */
export function compareVersions(
  group: ConflictGroup,
  { snapshot, former, corrections }: Seen,
): ComparedField[] {
  const { entity_type, entity_ids, batch_id } = group
  const fields = entity_ids.flatMap((id) => {
    const server = serverSide(group, id, snapshot)
    const local = { ...localSide(group, id, server), ...corrections }
    const name = entity_ids.length > 1 && !batch_id ? `${plainText(local.name)} ` : ''
    return compareSides(FIELDS[entity_type], local, server, serverSide(group, id, former)).map((field) => ({
      ...field,
      label: name + field.label,
    }))
  })
  // The two records of a transfer say most things twice.
  const differing = new Map(
    fields.filter(({ differs }) => differs).map((field) => [Object.values(field).join('\n'), field]),
  )
  return differing.size ? [...differing.values()] : fields.slice(0, 1)
}

const compareSides = (fields: Field[], local: Side, server?: Side, former = server): ComparedField[] =>
  fields.map(([label, source]) => {
    const read = (side?: Side) => {
      if (!side) return NOTHING
      return typeof source === 'string' ? plainText(side[source]) : source(side, local)
    }
    const [here, there, before] = [local, server, former].map(read) as [string, string, string]
    return {
      label,
      isFigure: source === amountText || source === balanceText,
      local: here,
      server: there,
      formerServer: before === there ? undefined : before,
      differs: server !== undefined && here !== there,
    }
  })

const concerns = (event: OutboxEvent, id: string) => eventEntityIds(event).includes(id)

function changeOf({ payload, intent }: { payload: Side; intent?: Side }, id: string): Side {
  if (payload.orders) return payload.orders.find((order: Side) => order.id === id)
  const change: Side = payload.data ?? intent ?? payload
  const isOtherLeg = payload.related_ids && payload.id !== id
  if (!isOtherLeg) return change
  return Object.fromEntries(Object.entries(change).filter(([field]) => SHARED_BY_BOTH_LEGS.includes(field)))
}
