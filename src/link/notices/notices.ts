import { computed } from 'vue'
import { deepEqual } from '@/base/deep-equal'
import type { AppNotification, NoticeClaimed } from '@/protocol/notices'
import { live } from '@/storage/live'
import { readCopiedList, readCopy, writeCopy } from '../copies/local-copies'
import { scopedStorageKey } from '../copies/scoped-keys'
import { getAuthToken } from '../login/credentials'
import { ask } from '../requests/ask'

// The notices that this device has received, newest first, and which of them were read. Some are for one person only:
// each has a list of their own.

const MOST_NOTICES = 100
const MOST_MARKS = 200

const listKey = () => scopedStorageKey('cq_cached_notifications_v1', false)
const marksKey = () => scopedStorageKey('cq_read_notification_ids', false)
const readList = (key = listKey()) => readCopiedList<AppNotification>(key) ?? []
const readMarks = () => readCopy<string[]>(marksKey()) ?? []

export const notifications = live(readList)
const marks = live(readMarks)

export const isNotificationRead = (id: string) => marks.value.includes(id)
export const unreadCount = computed(
  () => notifications.value.filter(({ id }) => !isNotificationRead(id)).length,
)
export const hasUnread = computed(() => unreadCount.value > 0)

export const markAsRead = (id: string) => mark([id])
export const markAllAsRead = () => mark(readList().map(({ id }) => id))

function mark(ids: string[]) {
  const known = readMarks()
  const fresh = ids.filter((id) => id && !known.includes(id))
  if (fresh.length) writeCopy(marksKey(), [...fresh, ...known].slice(0, MOST_MARKS))
}

/**
 * All notices, after asking for the newest ones. What the server leaves out of these was taken back. Without an answer,
 * those that are known.
 */
export async function loadNotifications(limit = 50): Promise<AppNotification[]> {
  const key = listKey()
  if (getAuthToken()) {
    try {
      const way = { patience: 10_000 }
      const told = await ask('GET /api/notifications/active', { query: { limit } }, '获取通知失败', way)
      keep(key, told, told.length < limit ? -Infinity : timeOf(told.at(-1)!))
    } catch (error) {
      console.debug('Failed to fetch active notifications:', error)
    }
  }
  return readList(key)
}

/** Takes the gift of a notice. The reply has a sentence for the person. */
export async function claimNotificationBenefit(id: string): Promise<NoticeClaimed> {
  const key = listKey()
  const sent = { id, once: true } as const
  const reply = await ask('POST /api/notifications/:id/claim', sent, '领取专属福利失败')
  const claimed = readList(key).filter((notice) => notice.id === id && notice.reward)
  keep(
    key,
    claimed.map((notice) => ({ ...notice, reward: { ...notice.reward!, is_claimed: true } })),
  )
  return reply
}

/** Of the notices after `since`, only those that were received stay. */
function keep(key: string, received: AppNotification[], since = Infinity) {
  const known = readList(key)
  const notices = new Map(known.map((notice) => [notice.id, notice]))
  for (const notice of received) {
    const reward = notice.reward ?? notices.get(notice.id)?.reward ?? null
    if (notice.id) notices.set(notice.id, { ...notice, reward })
  }
  const isReceived = (id: string) => received.some((notice) => notice.id === id)
  const newest = [...notices.values()]
    .filter((notice) => timeOf(notice) <= since || isReceived(notice.id))
    .sort((a, b) => timeOf(b) - timeOf(a))
    .slice(0, MOST_NOTICES)
  if (!deepEqual(newest, known)) writeCopy(key, newest)
}

const timeOf = ({ sent_at }: AppNotification) => Date.parse(sent_at) || 0
