import type {
  BookInvitation,
  BookJoined,
  BookMember,
  InvitationRequest,
  JoinRequest,
  MemberPatch,
} from '@/protocol/members'
import { serverPath } from '../requests/addresses'
import { askServer, get, messageOr, post, remove } from '../requests/ask-server'
import { apiFetch } from '../requests/request'
import { sessionFetch } from '../requests/session-fetch'
import { getCachedBooks, refreshBooks, switchBook } from './books'

const memberPath = (bookId: string, userId: string) => serverPath`/api/books/${bookId}/members/${userId}`

/** Joins the book that a code invites to, and opens it. */
export async function joinFamilyBook(
  invite_code: string,
  member_alias?: string,
  avatar_emoji?: string,
): Promise<BookJoined> {
  const request = post<JoinRequest>('/api/books/join', { invite_code, member_alias, avatar_emoji })
  const refusal = messageOr('加入家庭账本失败')
  const joined = await askServer<BookJoined>(sessionFetch, request, refusal, '账号或账本已切换')
  await refreshBooks()
  if (getCachedBooks().some(({ id }) => id === joined.book_id)) await switchBook(joined.book_id)
  return joined
}

export const fetchFamilyBookMembers = (bookId: string) =>
  askServer<BookMember[]>(
    apiFetch,
    get(serverPath`/api/books/${bookId}/members`),
    messageOr('获取账本成员失败'),
  )

export const createBookInvitation = (bookId: string, invitation: InvitationRequest) =>
  askServer<BookInvitation>(
    apiFetch,
    post<InvitationRequest>(serverPath`/api/books/${bookId}/invitations`, invitation),
    messageOr('创建邀请码失败'),
  )

export const updateFamilyBookMember = (bookId: string, userId: string, patch: MemberPatch) =>
  askServer<BookMember>(
    apiFetch,
    { path: memberPath(bookId, userId), method: 'PUT', body: patch },
    messageOr('更新成员信息失败'),
  )

/** Removes a member. Whoever names themselves leaves. */
export const removeFamilyBookMember = (bookId: string, userId: string) =>
  askServer<{ message: string }>(apiFetch, remove(memberPath(bookId, userId)), messageOr('移出/退出成员失败'))
