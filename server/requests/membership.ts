/** A book, and what the person who asks is in it. */
export interface Membership {
  id: string
  user_id: string
  name: string
  currency: string
  seq: number
  role: string
  can_add: 0 | 1
  can_edit: 0 | 1
  can_delete: 0 | 1
  can_export: 0 | 1
  is_default: 0 | 1
  member_count: number
}
