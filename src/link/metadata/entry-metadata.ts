import type { AccountRow, CategoryRow, MetadataKind } from '@/ledger/types'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import { getMetadataRevision, hasEntryList, listEntryMetadata } from '@/storage/views'
import { isRemoteAuthRequired } from '../login/credentials'
import { requestKey, shareInFlight } from '../requests/share-in-flight'
import { agreeOnPast } from '../sync/past'
import { KINDS, receiveList, storedCategories, storedList, takeList, type MetadataList } from './server-lists'

/** The active book's categories, those that wait to be sent included. */
export const getCachedCategories = (type?: CategoryRow['type']): CategoryRow[] =>
  listEntryMetadata('category', storedCategories).filter((category) => !type || category.type === type)

export const getCachedAccounts = (): AccountRow[] =>
  listEntryMetadata('account', () => storedList<AccountRow>('accounts'))

export const getEntryMetadata = () => ({ categories: getCachedCategories(), accounts: getCachedAccounts() })

export const fetchCategories = async (type?: CategoryRow['type']): Promise<CategoryRow[]> =>
  (await fetchList('categories')) ? getCachedCategories(type) : []

export const fetchAccounts = async (): Promise<AccountRow[]> =>
  (await fetchList('accounts')) ? getCachedAccounts() : []

/**
 * Refreshes a list that the device has, and waits for one that it lacks: what was made here is not all that the book has.
 * Tells whether the list is still wanted.
 */
async function fetchList(list: MetadataList): Promise<boolean> {
  await ensureRepositoryReady()
  const identity = captureIdentity()
  const refresh = refreshEntryMetadata(list)
  if (!hasEntryList(KINDS[list])) await refresh
  return isIdentityCurrent(identity)
}

/** Brings the server's list. When that can't be done now, the known one stays; this never fails. */
export async function refreshEntryMetadata(list: MetadataList) {
  const identity = captureIdentity()
  if (!identity.bookId || !navigator.onLine || isRemoteAuthRequired()) return
  const revision = getMetadataRevision(KINDS[list])
  const writes = writesSeen(identity, list)
  const load = async () => {
    const received = await receiveList(list, identity.bookId)
    if (!received) return
    await agreeOnPast(identity.bookId, received.past)
    const isOutdated = !isIdentityCurrent(identity) || writes !== writesSeen(identity, list)
    if (!isOutdated) await takeList(list, received, identity, revision)
  }
  await shareInFlight(requestKey('metadata', identity, list, writes, revision), load).catch(() => {})
}

/** Sees to it that the device has the whole list, and tells whether it has: neither an old copy nor what was made here is that. */
export async function completeEntryList(kind: MetadataKind): Promise<boolean> {
  if (!hasEntryList(kind)) await refreshEntryMetadata(kind === 'category' ? 'categories' : 'accounts')
  return hasEntryList(kind)
}

/** Whoever hears that the server has changed a list by itself finds the new one on the device. */
export async function changeServerList<T>(list: MetadataList, change: () => Promise<T>): Promise<T> {
  const identity = captureIdentity()
  countWrite(identity, list)
  const outcome = await change()
  countWrite(identity, list)
  await refreshEntryMetadata(list)
  return outcome
}

/** Counts this page's writes to the server's lists: a list that was asked for before one of them is out of date. */
const metadataMutationCounters = new Map<string, number>()

const countWrite = (identity: SessionIdentity, list: MetadataList) =>
  metadataMutationCounters.set(counterOf(identity, list), writesSeen(identity, list) + 1)

const writesSeen = (identity: SessionIdentity, list: MetadataList) =>
  metadataMutationCounters.get(counterOf(identity, list)) ?? 0

const counterOf = ({ userId, bookId }: SessionIdentity, list: MetadataList) => `${userId}:${bookId}:${list}`
