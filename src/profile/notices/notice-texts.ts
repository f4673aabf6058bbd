import { Bell, Megaphone, MessageCircle, PartyPopper, type LucideIcon } from '@lucide/vue'
import type { AppNotification } from '@/protocol/notices'

interface NoticeKind {
  /** Of the tab that holds such notices. */
  id: NoticeTab
  label: string
  icon: LucideIcon
  /** Classes of the chip. */
  tint: string
}

export type NoticeTab = 'ALL' | 'ANNOUNCEMENT' | 'ACTIVITY' | 'REMINDER' | 'SYSTEM'

/** Whatever is none of the others is a notice of the system. */
const SYSTEM: NoticeKind = {
  id: 'SYSTEM',
  label: '系统通知',
  icon: MessageCircle,
  tint: 'bg-brand-soft text-brand',
}

export const KINDS: NoticeKind[] = [
  { id: 'ANNOUNCEMENT', label: '官方公告', icon: Megaphone, tint: 'bg-purple-soft text-purple' },
  { id: 'ACTIVITY', label: '精彩活动', icon: PartyPopper, tint: 'bg-amber-soft text-amber' },
  { id: 'REMINDER', label: '记账提醒', icon: Bell, tint: 'bg-emerald-soft text-emerald' },
  SYSTEM,
]

export const kindOf = ({ category }: Pick<AppNotification, 'category'>) =>
  KINDS.find(({ id }) => id === category) ?? SYSTEM

export const isClaimable = ({ reward }: AppNotification) =>
  Boolean(reward && !reward.is_claimed && !reward.is_expired)

/** The beginning of a notice in one line, without its pictures and the marks that shape it. */
export const previewOf = (content = '') => plainLines(content).replace(/\s+/g, ' ')

/** The same with its lines. */
export const plainLines = (content: string) =>
  content
    .replace(/!\[[^\]]*\]\([^)]*\)/g, '')
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/\*\*|__|~~|`/g, '')
    .replace(/\*(.+?)\*/g, '$1')
    .replace(/^ *(#{1,6}|>)\s+/gm, '')
    .replace(/\s*\n\s*/g, '\n')
    .trim()
