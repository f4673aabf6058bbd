/*
 * Describes the search for books in the console and one row of its answer, with the owner and the
 * counts of records and members.
 */
import { Type, type Static } from 'typebox'

export type AdminBooksQuestion = Static<typeof AdminBooksQuestion>
export const AdminBooksQuestion = Type.Object({
  keyword: Type.Optional(Type.String()),
  limit: Type.Optional(Type.Integer()),
})

export interface AdminBookSummary {
  id: string
  name: string
  owner_username: string
  owner_nickname?: string
  /** Operators have `admin`. */
  owner_role: string
  tx_count: number
  is_collab: boolean
  member_count: number
}
