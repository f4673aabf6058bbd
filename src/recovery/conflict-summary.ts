import type { ConflictGroup } from '@/storage/conflicts/conflict-groups'
import { localSide } from './conflict-sides'
import { amountText, balanceText, NOTHING, plainText, type Side } from './side-texts'

/** A group in one line. */
export interface ConflictSummary {
  title: string
  date: string
  amount: string
  badge: Badge
}

export type Badge = keyof typeof BADGE_TONES

export const BADGE_TONES = {
  待核对: 'bg-amber-soft text-amber',
  差异: 'bg-amber-soft text-amber',
  调账: 'bg-sky-soft text-sky',
  资料: 'bg-purple-soft text-purple',
  待删除: 'bg-purple-soft text-purple',
  转账: 'bg-slate-soft text-slate',
  驳回: 'bg-rose-soft text-rose',
}

const SIGNS: Record<string, string> = { EXPENSE: '-', INCOME: '+' }

export function summariseConflict(group: ConflictGroup): ConflictSummary {
  const { entity_type, entity_ids, entity_id, local_records, latest_remote } = group
  const side: Side =
    localSide(group, entity_ids[0] ?? entity_id) ?? local_records[0] ?? latest_remote.at(-1)?.payload ?? {}

  if (entity_type === 'account_adjust') {
    return { title: '账户余额校正', date: '余额调整', amount: `目标 ${balanceText(side)}`, badge: '调账' }
  }
  if (entity_type !== 'transaction') {
    const kind = entity_type === 'category' ? '分类' : '账户'
    const name = plainText(side.name)
    const title = name === NOTHING ? `${kind}资料` : `${kind}：${name}`
    return { title, date: '资料项', amount: '资料', badge: '资料' }
  }
  return {
    title: side.notes || side.category_name || '收支流水',
    date: side.trans_date?.slice(5).replace('-', '/') ?? '',
    amount: (SIGNS[side.type] ?? '') + amountText(side),
    badge: entryBadge(group),
  }
}

function entryBadge({ batch_id, events, local_records, latest_remote }: ConflictGroup): Badge {
  if (batch_id) return '转账'
  if (events.at(-1)?.action === 'DELETE') return '待删除'
  if (events.some(({ rejection }) => rejection)) return '驳回'
  const there = latest_remote.at(-1)?.payload
  const here = local_records.find(({ id }) => id === there?.id)
  return there && here && amountText(here) !== amountText(there) ? '差异' : '待核对'
}
