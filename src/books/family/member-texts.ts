import type { SettlementMember } from '@/protocol/settlement'

export const MEMBER_AVATAR_EMOJIS = ['👨‍💼', '👩‍💼', '👶', '👵', '👴', '👧', '👦', '🐱', '🐶', '👤']

/** Each member has one, by their place in the list. */
const COLOURS = [
  'bg-amber-500',
  'bg-emerald-600',
  'bg-indigo-500',
  'bg-rose-500',
  'bg-cyan-600',
  'bg-purple-500',
]

export const colourOf = (place: number) => COLOURS[place % COLOURS.length]!

const ROLES = new Map([
  ['owner', '👑 创建者'],
  ['admin', '管理员'],
])

export const roleName = (role: string) => ROLES.get(role) ?? '协同记账'

/** Someone on the page. */
export interface FamilyMember extends Pick<SettlementMember, 'user_id' | 'name' | 'emoji' | 'role'> {
  is_settlement_participant: 0 | 1
  is_me: boolean
  /** Not in the book any more, but in the month that is shown. */
  has_left: boolean
  /** How they stand in the month, as soon as its report is there. */
  figures?: SettlementMember
}
