import { keepPageLock } from '@/platform/page-lock'
import { openExistingDatabase } from '@/platform/database'
import { remember } from '@/platform/remember'
import { IS_ADMIN_CONSOLE, WEB_ENTRY_ID } from '@/platform/run-mode'
import { databaseName } from '@/storage/store/store'
import { readCopy } from '../copies/local-copies'

// Who has a ledger in this browser only because they came by the private page: it is somebody else's browser, and their
// ledger shall not stay.

const KEY = 'cq_visitors'

export const listVisitors = () => readCopy<string[]>(KEY) ?? []

/** Before the ledger of whoever signs in is opened: one that is here already belongs here. */
export async function noteVisitor(userId: string) {
  if (IS_ADMIN_CONSOLE) return
  if (!WEB_ENTRY_ID) return forgetVisitor(userId)
  await keepPageLock(visitOf(userId))
  if (listVisitors().includes(userId) || (await hasLedger(userId))) return
  remember(KEY, JSON.stringify([...listVisitors(), userId]))
}

export function forgetVisitor(userId: string) {
  const others = listVisitors().filter((id) => id !== userId)
  if (others.length) remember(KEY, JSON.stringify(others))
  else localStorage.removeItem(KEY)
}

/** The lock that the private page keeps while their ledger may be open there. */
export const visitOf = (userId: string) => `cq_visit:${userId}`

/** One that can't be opened now is nobody's to delete. */
async function hasLedger(userId: string): Promise<boolean> {
  try {
    const database = await openExistingDatabase(databaseName(userId))
    database?.close()
    return database !== undefined
  } catch {
    return true
  }
}
