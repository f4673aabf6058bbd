import type { InvitationRequest, JoinRequest } from '@/protocol/members'
import type { Person } from './household'

/** The code that a new invitation into someone's first book bears. */
export async function invite(owner: Person, more: Partial<InvitationRequest> = {}): Promise<string> {
  const usual = { default_role: 'editor', is_settlement_participant: 1, max_uses: 10, expire_days: 7 }
  return (await owner.post(`/api/books/${owner.bookId}/invitations`, { ...usual, ...more })).body.invite_code
}

export const join = (guest: Person, invite_code: string, looks: Partial<JoinRequest> = {}) =>
  guest.post('/api/books/join', { invite_code, ...looks })
