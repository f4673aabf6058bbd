import { expect, test } from 'vitest'
import { answer } from '@/platform/database'
import { purgeLegacyVaultCaches } from './legacy-vault-caches'
import { openLedger } from './test-ledger'

test('what earlier versions kept of the vault in the clear goes; ledgers stay', async () => {
  const shared = await openShared()
  shared.transaction('portfolio', 'readwrite').objectStore('portfolio').put('¥1,000,000', 'overview')
  shared.close()
  localStorage.setItem('cq_vault_summary', '¥1,000,000')
  localStorage.setItem('cq_user', '{}')
  const ledger = openLedger()
  const { version } = await ledger.open()

  await purgeLegacyVaultCaches()
  const purged = await openShared()
  const store = purged.transaction('portfolio').objectStore('portfolio')
  expect(await answer(store.get('overview'))).toBeUndefined()
  purged.close()
  expect(localStorage.getItem('cq_vault_summary')).toBeNull()
  expect(localStorage.getItem('cq_user')).toBe('{}')
  expect((await ledger.open()).version).toBe(version)
})

test('nothing is created where nothing was', async () => {
  const { databases } = indexedDB
  indexedDB.databases = undefined as unknown as typeof databases
  await answer(indexedDB.deleteDatabase('CoinQuillLocalDB'))
  await purgeLegacyVaultCaches()
  indexedDB.databases = databases
  expect((await indexedDB.databases()).map(({ name }) => name)).not.toContain('CoinQuillLocalDB')
})

function openShared(): Promise<IDBDatabase> {
  const request = indexedDB.open('CoinQuillLocalDB', 1)
  request.onupgradeneeded = () => request.result.createObjectStore('portfolio')
  return answer(request)
}
