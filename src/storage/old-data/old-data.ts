import { Failure } from '@/base/failure'
import { appStorage, storedUserId } from '@/platform/app-storage'
import { answer, inTransaction, openExistingDatabase } from '@/platform/database'
import { captureIdentity, isIdentityCurrent } from '../identity'
import { SHARED_DATABASE } from '../store/legacy-vault-caches'

// Old records lie in lists of the local storage, and in a database that all users of the device shared. They are read,
// and never changed.

export interface LegacyLists {
  transactions: unknown[]
  /** Changes that had not been sent. */
  outbox: unknown[]
}

export interface LegacyData {
  scoped: LegacyLists
  unknown_owner?: LegacyLists
}

export interface LegacyDataReport {
  total_records: number
  /** Some of it may be somebody else's. */
  requires_owner_confirmation: boolean
}

/** Names that belong to no person. */
const NOBODY = ['guest', 'default', 'global']

export async function detectLegacyData(): Promise<LegacyDataReport> {
  const userId = storedUserId()
  if (!userId) return { total_records: 0, requires_owner_confirmation: false }
  const shared = await askDatabase((store) => store.count(), 0)
  const unowned = shared.transactions + shared.outbox + countItems(readAliasLists())
  return {
    total_records: countItems(readLists(userId)) + unowned,
    requires_owner_confirmation: unowned > 0,
  }
}

/** What is filed under the id of the signed-in user; when asked for, also what may be somebody else's. */
export async function readLegacyData(includesUnknownOwner = false): Promise<LegacyData> {
  const identity = captureIdentity()
  if (!storedUserId()) throw new Failure('请先登录后再核实旧数据归属')
  const scoped = readLists(identity.userId)
  if (!includesUnknownOwner) return { scoped }
  const shared = await askDatabase<unknown[]>((store) => store.getAll(), [])
  if (!isIdentityCurrent(identity)) throw new Failure('账号或账本已切换，已取消旧数据读取')
  return { scoped, unknown_owner: joinLists([shared, readAliasLists()]) }
}

/** Some lists are filed under the phone number or the name of their user. */
function readAliasLists(): LegacyLists {
  const { phone, username } = JSON.parse(appStorage.getItem('cq_user')!)
  const names = [phone, username].flatMap((name) => (typeof name === 'string' ? name.trim() : []))
  const aliases = [...new Set(names)].filter((name) => name && ![...NOBODY, storedUserId()].includes(name))
  return joinLists(aliases.map(readLists))
}

const readLists = (owner: string): LegacyLists => ({
  transactions: readList(`cq_local_tx_cache_${owner}`),
  outbox: readList(`cq_offline_outbox_${owner}`),
})

function readList(key: string): unknown[] {
  try {
    const list = JSON.parse(localStorage.getItem(key)!)
    return Array.isArray(list) ? list : []
  } catch {
    return []
  }
}

const joinLists = (parts: LegacyLists[]): LegacyLists => ({
  transactions: parts.flatMap(({ transactions }) => transactions),
  outbox: parts.flatMap(({ outbox }) => outbox),
})

const countItems = ({ transactions, outbox }: LegacyLists) => transactions.length + outbox.length

/** Asks both stores of the database, or as many of them as there are. */
async function askDatabase<Answer>(question: (store: IDBObjectStore) => IDBRequest<Answer>, nothing: Answer) {
  const answers = { transactions: nothing, outbox: nothing }
  const database = await openExistingDatabase(SHARED_DATABASE, '请关闭旧版本标签页后再导出恢复备份')
  if (!database) return answers
  try {
    const names = (['transactions', 'outbox'] as const).filter((name) =>
      database.objectStoreNames.contains(name),
    )
    if (!names.length) return answers
    return await inTransaction(database, names, 'readonly', async (transaction) => {
      for (const name of names) answers[name] = await answer(question(transaction.objectStore(name)))
      return answers
    })
  } finally {
    database.close()
  }
}
