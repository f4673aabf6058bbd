import { Failure } from '@/base/failure'
import { isObject } from '@/base/is-object'
import { getUserKey } from '@/platform/app-storage'
import { readLegacyData } from '@/storage/old-data/old-data'

export const MAX_LEGACY_BYTES = 5 * 2 ** 20
const MOST_ITEMS = 2000

/** A record or a change as it was kept: anything may stand in it. */
export type LegacyRow = Record<string, unknown>

/** Old records, and changes that had not been sent. */
export interface LegacyBackup {
  /** The user whose data it is, where it says so. */
  user_key?: string
  transactions: LegacyRow[]
  outbox: LegacyRow[]
}

/** The old data of this device as the text of a file, which another browser can read. */
export async function writeLegacyBackup(includesUnknownOwner: boolean): Promise<string> {
  const user_key = getUserKey()
  const data = await readLegacyData(includesUnknownOwner)
  return JSON.stringify({ app: 'Coin-Quill', export_type: 'legacy_recovery', user_key, ...data })
}

export function parseLegacyBackup(text: string): LegacyBackup {
  if (new TextEncoder().encode(text).length > MAX_LEGACY_BYTES) {
    throw new Failure('恢复文件超过 5MB，请分批导出')
  }
  const file = parseJson(text)
  if (!isObject(file) || typeof file.app !== 'string' || !file.app.startsWith('Coin-Quill')) {
    throw new Failure('请选择禾禾记账导出的恢复备份')
  }
  if ('format' in file || 'schema_version' in file) {
    throw new Failure('新版恢复包请使用「离线恢复包」入口，不能按旧流水重新入账')
  }
  const { user_key, data, unknown_owner: others = {} } = file
  if (user_key !== undefined && typeof user_key !== 'string') throw new Failure('备份账号标识无效')
  const own = isObject(file.scoped) ? file.scoped : data
  if (!isObject(own) || !['transactions', 'outbox', 'outbox_events'].some((name) => name in own)) {
    throw new Failure('备份中缺少流水与离线队列')
  }
  if (others !== null && !isObject(others)) throw new Failure('旧库恢复材料无效')

  const backup: LegacyBackup = {
    user_key,
    transactions: [...readRows(own.transactions, '流水'), ...readRows(others?.transactions, '旧库流水')],
    outbox: [...readRows(own.outbox ?? own.outbox_events, '队列'), ...readRows(others?.outbox, '旧库队列')],
  }
  if (backup.transactions.length + backup.outbox.length > MOST_ITEMS) {
    throw new Failure(`单次恢复最多 ${MOST_ITEMS} 条，请分批核对`)
  }
  return backup
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new Failure('恢复文件不是有效 JSON')
  }
}

function readRows(list: unknown = [], label: string): LegacyRow[] {
  if (!Array.isArray(list) || !list.every(isObject)) throw new Failure(`${label} 必须是流水对象数组`)
  return list
}
