import type { InvitationRequest, MemberPatch } from '@/protocol/members'
import { ask } from '../requests/ask'
import { getCachedBooks, refreshBooks, switchBook } from './books'

/** Joins the book that a code invites to, and opens it. */
export async function joinFamilyBook(invite_code: string, member_alias?: string, avatar_emoji?: string) {
  const body = { invite_code, member_alias, avatar_emoji }
  const joined = await ask('POST /api/books/join', { body }, '加入家庭账本失败')
  await refreshBooks()
  if (getCachedBooks().some(({ id }) => id === joined.book_id)) await switchBook(joined.book_id)
  return joined
}

export const fetchFamilyBookMembers = (book_id: string) =>
  ask('GET /api/books/:book_id/members', { book_id }, '获取账本成员失败')

export const createBookInvitation = (book_id: string, body: InvitationRequest) =>
  ask('POST /api/books/:book_id/invitations', { once: true, book_id, body }, '创建邀请码失败')

export const updateFamilyBookMember = (book_id: string, member: string, body: MemberPatch) =>
  ask('PUT /api/books/:book_id/members/:member', { book_id, member, body }, '更新成员信息失败')

/** Removes a member. Whoever names themselves leaves. */
export const removeFamilyBookMember = (book_id: string, member: string) =>
  ask('DELETE /api/books/:book_id/members/:member', { book_id, member }, '移出/退出成员失败')
