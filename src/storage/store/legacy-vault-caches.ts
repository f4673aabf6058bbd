import { Failure } from '@/base/failure'
import { endOf } from '@/platform/database-work'

const LOCAL_KEYS = [
  'cq_cached_portfolio_overview',
  'cq_cached_portfolio_time',
  'cq_vault_total_valuation',
  'cq_vault_summary',
  'cq_vault_token',
  'cq_vault_token_exp',
]

/** The database that all users of an early version shared; each user's own name begins with it. */
const SHARED_DATABASE = 'CoinQuillLocalDB'

/** Removes what earlier versions kept of the investment vault in the clear. */
export async function purgeLegacyVaultCaches() {
  if (typeof localStorage !== 'undefined') for (const key of LOCAL_KEYS) localStorage.removeItem(key)
  if (typeof indexedDB === 'undefined') return
  for (const name of await databaseNames()) await purgeOverview(name)
}

async function databaseNames(): Promise<string[]> {
  if (!indexedDB.databases) return [SHARED_DATABASE]
  const names = (await indexedDB.databases()).flatMap(({ name }) => name ?? [])
  return names.filter((name) => name === SHARED_DATABASE || name.startsWith(`${SHARED_DATABASE}:u:`))
}

async function purgeOverview(name: string) {
  const database = await openExisting(name)
  if (!database) return
  try {
    if (database.objectStoreNames.contains('portfolio')) await deleteOverview(database)
  } finally {
    database.close()
  }
}

/** Opens a database as it is. Naming no version leaves the pages that use it alone. */
function openExisting(name: string): Promise<IDBDatabase | undefined> {
  return new Promise((resolve, reject) => {
    let isNew = false
    const request = indexedDB.open(name)
    request.onupgradeneeded = () => {
      isNew = true
      request.transaction?.abort()
    }
    request.onblocked = () => reject(new Failure('旧金库缓存被其他标签页占用，请关闭后重试'))
    request.onerror = () => (isNew ? resolve(undefined) : reject(request.error))
    request.onsuccess = () => resolve(request.result)
  })
}

function deleteOverview(database: IDBDatabase): Promise<void> {
  const transaction = database.transaction('portfolio', 'readwrite')
  transaction.objectStore('portfolio').delete('overview')
  return endOf(transaction)
}
