import { inTransaction, openExistingDatabase } from '@/platform/database'

const LOCAL_KEYS = [
  'cq_cached_portfolio_overview',
  'cq_cached_portfolio_time',
  'cq_vault_total_valuation',
  'cq_vault_summary',
  'cq_vault_token',
  'cq_vault_token_exp',
]

/** The database that all users of an early version shared; each user's own name begins with it. */
export const SHARED_DATABASE = 'CoinQuillLocalDB'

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
  const database = await openExistingDatabase(name, '旧金库缓存被其他标签页占用，请关闭后重试')
  if (!database) return
  try {
    if (!database.objectStoreNames.contains('portfolio')) return
    await inTransaction(database, ['portfolio'], 'readwrite', (transaction) => {
      transaction.objectStore('portfolio').delete('overview')
    })
  } finally {
    database.close()
  }
}
