import type {
  BookInvitation,
  BookJoined,
  BookMember,
  InvitationRequest,
  JoinRequest,
  MemberPatch,
} from './members'
import type { Outcome } from './records'

/**
 * Every request there is: what is sent, and what is answered. Page and server both read it, and neither can ask or answer
 * anything else. It holds types only, so the page carries none of it.
 *
 * `query` and `body` are what is sent beside the values in the address. `inBook` is for what the active book is asked
 * about, and `once` for deeds that must not be done twice when a request comes again because its answer was lost.
 */
export interface Requests {
  'POST /api/books/join': { body: JoinRequest; answer: BookJoined }
  'GET /api/books/:book_id/members': { answer: BookMember[] }
  'PUT /api/books/:book_id/members/:member': { body: MemberPatch; answer: BookMember }
  'DELETE /api/books/:book_id/members/:member': { answer: Outcome }
  'POST /api/books/:book_id/invitations': { body: InvitationRequest; answer: BookInvitation }
}

export type RequestName = keyof Requests
export type Answer<Name extends RequestName> = Requests[Name]['answer']

/** The values that an address names: `member` in `/api/books/:book_id/members/:member`. */
export type NamesIn<Address extends string> = Address extends `${string}:${infer Name}/${infer Rest}`
  ? Name | NamesIn<Rest>
  : Address extends `${string}:${infer Name}`
    ? Name
    : never
