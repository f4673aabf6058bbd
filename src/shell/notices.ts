import { readCopy } from '@/link/copies/local-copies'
import { loadNotifications } from '@/link/notices/notices'
import { createAlarm } from '@/link/sync/sync-timing'
import { androidBridge, askShell } from '@/platform/bridges'
import type { Disposables } from '@/platform/disposables'
import { remember } from '@/platform/remember'
import type { AppNotification } from '@/protocol/notices'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'

const FIRST_AFTER = 1_800
const EVERY = 20_000
const MOST_POPPED = 200
const POPPED = 'cq_popped_notification_ids'

const next = createAlarm(checkWhileSeen)

/** Asks for new notices from now on, as long as someone looks at the page. */
export function followNotices({ add, on }: Disposables) {
  on(document, 'visibilitychange', checkWhileSeen)
  add(next.clear)
  next.set(FIRST_AFTER)
}

function checkWhileSeen() {
  if (document.visibilityState !== 'hidden') void checkActiveNotifications()
}

/** Hands the newest notice that this device has not raised yet to the phone, which shows it among its own. */
export async function checkActiveNotifications() {
  next.set(EVERY)
  const identity = captureIdentity()
  const notices = await loadNotifications(10)
  if (!isIdentityCurrent(identity, false)) return
  const popped = readCopy<string[]>(POPPED) ?? []
  const fresh = notices.find(({ id }) => !popped.includes(id))
  if (!fresh) return
  remember(POPPED, JSON.stringify([fresh.id, ...popped].slice(0, MOST_POPPED)))
  raise(fresh)
}

function raise({ title, content, action_url }: AppNotification) {
  const show = () =>
    androidBridge()?.showPushNotification?.(title || '禾禾记账通知', content || '', action_url || '')
  askShell(show, 'Native push notification error:')
}
