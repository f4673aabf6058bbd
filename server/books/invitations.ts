import { formatLocalDate } from '@/ledger/calendar'
import { addDays } from '@/ledger/dates'
import type {
  BookInvitation,
  BookJoined,
  InvitationRequest,
  JoinRequest,
  MemberRole,
} from '@/protocol/members'
import type { Database } from '../database/database'
import { randomCode } from '../people/random-code'
import { NORMAL } from '../people/users'
import { Refusal } from '../requests/refusal'
import { findMembership } from './books'
import type { Membership } from '../requests/membership'
import { addMember, changeMember } from './members'
import { capabilitiesOf } from './rights'

interface Invitation {
  book_id: string
  invited_by: string
  role: MemberRole
  is_settlement_participant: 0 | 1
  uses_left: number
  last_day: string
  created_at: string
}

const PREFIX = 'FAM-'

/** The first code of a text, however it was copied: `fam 8k9p2w`, its letters alone, or the whole message that holds it. */
const readCode = (typed: string) =>
  PREFIX + (/(?:FAM[\s-]*)?([A-Z\d]{6})(?![A-Z\d])/.exec(typed.toUpperCase())?.[1] ?? '')

export const isFamilyCode = (typed: string) => /^FAM[\s-]*[A-Z\d]{6}(?![A-Z\d])/i.test(typed)

export function invite(database: Database, book: Membership, request: InvitationRequest): BookInvitation {
  const code = freeCode(database)
  database.run(
    `INSERT INTO invitations (code, book_id, invited_by, role, is_settlement_participant, uses_left, last_day, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    code,
    book.id,
    book.user_id,
    request.default_role,
    request.is_settlement_participant,
    request.max_uses,
    addDays(formatLocalDate(), request.expire_days),
    new Date().toISOString(),
  )
  return {
    invite_code: code,
    // The code comes first: where only its beginning fits, the message can still be pasted whole.
    share_text: `${code} 是家庭账本「${book.name}」的邀请口令，${request.expire_days} 天内有效。打开禾禾记账，在「口令加入」中粘贴这条消息，就能和我一起记账。`,
  }
}

function freeCode(database: Database): string {
  const code = PREFIX + randomCode(6)
  return database.get('SELECT 1 FROM invitations WHERE code = ?', code) ? freeCode(database) : code
}

/** Nothing for a code that invites nobody, or nobody any more. */
export function join(database: Database, userId: string, request: JoinRequest): BookJoined | undefined {
  const code = readCode(request.invite_code)
  // Whoever is banned could come back with an invitation of their own.
  const invitation = database.get<Invitation>(
    `SELECT * FROM invitations
     WHERE code = ? AND invited_by IN (SELECT id FROM users WHERE status = ${NORMAL})`,
    code,
  )
  if (!invitation) return
  const { book_id, invited_by } = invitation
  // The answer to the first time may have been lost, and the code used up since.
  const former = findMembership(database, userId, book_id)
  if (former) return { message: `您已经在「${former.name}」中了`, book_id }
  if (!invitation.uses_left || invitation.last_day < formatLocalDate()) return
  // An operator may have taken that right away since.
  const inviter = findMembership(database, invited_by, book_id)
  if (!inviter || !capabilitiesOf(inviter).manage) return
  assertNotOlder(database, userId, invitation)

  database.run('UPDATE invitations SET uses_left = uses_left - 1 WHERE code = ?', code)
  const { role, is_settlement_participant } = invitation
  addMember(database, { book_id, user_id: userId, role, is_settlement_participant })
  const book = findMembership(database, userId, book_id)!
  changeMember(database, book, userId, {
    member_alias: request.member_alias,
    avatar_emoji: request.avatar_emoji,
  })
  return { message: `已加入「${book.name}」`, book_id }
}

/** Whoever was removed still knows the code with which they came, or one that others were sent. */
function assertNotOlder(database: Database, userId: string, { book_id, created_at }: Invitation) {
  const query = 'SELECT 1 FROM members WHERE book_id = ? AND user_id = ? AND left_at > ?'
  if (!database.get(query, book_id, userId, created_at)) return
  throw new Refusal(403, '您已离开这个账本，请向家人要一个新的邀请口令')
}
