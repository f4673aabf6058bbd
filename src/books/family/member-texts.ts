import type { SettlementMember } from '@/protocol/settlement'

export const MEMBER_AVATAR_EMOJIS = ['👨‍💼', '👩‍💼', '👶', '👵', '👴', '👧', '👦', '🐱', '🐶', '👤']

/** Each member has one, by their place in the list. */
const TONES = [
  { bar: 'bg-amber-500', tile: 'bg-amber-100' },
  { bar: 'bg-emerald-600', tile: 'bg-emerald-100' },
  { bar: 'bg-indigo-500', tile: 'bg-indigo-100' },
  { bar: 'bg-rose-500', tile: 'bg-rose-100' },
  { bar: 'bg-cyan-600', tile: 'bg-cyan-100' },
  { bar: 'bg-purple-500', tile: 'bg-purple-100' },
]

export type Tone = (typeof TONES)[number]

export const toneOf = (place: number): Tone => TONES[place % TONES.length]!

const ROLES = new Map([
  ['owner', '👑 创建者'],
  ['admin', '管理员'],
])

export const roleName = (role: string) => ROLES.get(role) ?? '协同记账'

/** Someone on the page. */
export interface FamilyMember extends Pick<SettlementMember, 'user_id' | 'name' | 'emoji' | 'role'> {
  /** Whether they share the month. */
  is_settlement_participant: 0 | 1
  is_me: boolean
  /** Not in the book any more, but in the month that is shown. */
  has_left: boolean
  /** They joined after the backup that the server came back from, and have to join again. */
  is_awaited: boolean
  /** How they stand in the month, as soon as its report is there. */
  figures?: SettlementMember
}
