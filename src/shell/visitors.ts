import { forgetVisitor, listVisitors, visitOf } from '@/link/login/visitors'
import { storedUserId } from '@/platform/app-storage'
import type { Disposables } from '@/platform/disposables'
import { unlessPageLocked } from '@/platform/page-lock'
import { databaseName } from '@/storage/store/store'
import { hasUnsent } from '@/storage/store/stored-records'
import { hasDraftsToSend } from './errands'

// The private page opens the ledger in borrowed browsers. What it has to leave there is deleted as soon as the server has
// everything: when the page closes, or when the application is next opened in that browser.

/** Deletes what earlier visitors have left. Whoever has something unsent must sign in once more to send it. */
export async function clearVisitors() {
  for (const userId of listVisitors()) {
    await unlessPageLocked(visitOf(userId), async () => {
      const isDone = !(await lacksSomething(userId))
      // They may have signed in on the ordinary page meanwhile.
      if (!isDone || !listVisitors().includes(userId)) return
      deleteLedgerOf(userId)
      forgetVisitor(userId)
    })
  }
}

/** On the private page. Nobody can wait while it closes: whether the ledger may go is known before. */
export function followVisit({ on }: Disposables) {
  let changes = 0
  let settled = { userId: '', changes }

  for (const change of ['sync:outbox_changed', 'encrypted:draft_saved']) on(window, change, () => changes++)
  on(window, 'sync:completed', async () => {
    const seen = { userId: storedUserId(), changes }
    const mayGo = (await isOnlyPageOf(seen.userId)) && !(await lacksSomething(seen.userId))
    settled = mayGo ? seen : { ...seen, userId: '' }
  })
  function leave() {
    const { userId } = settled
    const isSettled = settled.changes === changes && !copiesOf(userId).some(isWaiting)
    // They stay on the list: the browser may end before the deletion does.
    if (isSettled && listVisitors().includes(userId)) deleteLedgerOf(userId)
  }
  // The page that closes is hidden once more after that, and some write down then what they know.
  on(window, 'pagehide', () => {
    leave()
    on(window, 'visibilitychange', leave)
  })
  // Browsers bring back the page that one has left, with its login.
  on(window, 'pageshow', ({ persisted }: PageTransitionEvent) => persisted && location.reload())
  on(window, 'auth:logout', () => location.reload())
}

async function isOnlyPageOf(userId: string): Promise<boolean> {
  const { held = [] } = await navigator.locks.query()
  return held.filter(({ name }) => name === visitOf(userId)).length === 1
}

/** What can't be read may be anything. */
async function lacksSomething(userId: string): Promise<boolean> {
  try {
    return copiesOf(userId).some(isWaiting) || (await hasUnsent(userId)) || (await hasDraftsToSend(userId))
  } catch {
    return true
  }
}

function deleteLedgerOf(userId: string) {
  const encrypted = `CoinQuillEncrypted:u:${encodeURIComponent(userId)}`
  for (const name of [databaseName(userId), encrypted]) indexedDB.deleteDatabase(name)
  for (const key of copiesOf(userId)) localStorage.removeItem(key)
}

const copiesOf = (userId: string) => Object.keys(localStorage).filter((key) => key.includes(userId))

/** Quick tags, plans and the skin wait for the server beside the ledger. */
const isWaiting = (key: string) =>
  /^cq_(pending_category_tags|skin_to_send):|:dirty$/.test(key) && localStorage.getItem(key) !== '[]'
