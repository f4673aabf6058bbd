import { Type, type Static } from 'typebox'

/** Asks for what happened in a book after a sequence that the device has seen. */
export type DeltaQuestion = Static<typeof DeltaQuestion>
export const DeltaQuestion = Type.Object({
  since_seq: Type.Optional(Type.Integer()),
  limit: Type.Optional(Type.Integer()),
})

export interface DeltaPage {
  book_id: string
  changes: DeltaChange[]
  /** Where the device goes on. */
  latest_seq: number
  has_more: boolean
  /** The server's present past: another one than before is a reason to ask whether it has lost something. */
  past: string
}

/** One change of a book. */
export interface DeltaChange {
  seq: number
  entity_type: string
  entity_id: string
  /** `CREATE`, `UPDATE`, `UPSERT` or `DELETE`, in any letter case. */
  action: string
  /** The whole row; a deletion may come without one. */
  payload?: any
  /** The event of a device that caused the change, when there was one. */
  client_mutation_id?: string | null
}
