import { getAuthToken } from '@/link/login/credentials'
import { send } from '@/link/requests/ask'
import type { Disposables } from '@/platform/disposables'
import { WEB_ENTRY_ID } from '@/platform/run-mode'

const EVERY = 60_000

/** On the page for borrowed browsers the ledger closes with the login, also with one that was ended elsewhere. */
export function followWebEntryLogin({ on, interval }: Disposables) {
  if (!WEB_ENTRY_ID) return
  on(document, 'visibilitychange', checkLogin)
  interval(checkLogin, EVERY)
}

/** Whoever hears that the login is dead announces it: the answer itself is not needed. */
function checkLogin() {
  if (document.visibilityState === 'hidden' || !getAuthToken()) return
  send('GET /api/auth/me', {}, { cache: 'no-store' }).catch(() => {})
}
