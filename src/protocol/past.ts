import { Type, type Static } from 'typebox'
import { EntryChange } from './events'
import { Id, nullable } from './fields'
import type { Capabilities } from './recovery-snapshot'

// When the server's data came back from an older backup, devices hold what it has lost. They notice, and bring it back.

const MOST_RECORDS = 1_000
const MOST_ENTRIES = 5_000
const MOST_PEOPLE = 100
const HIGHEST = 2 ** 52

/** Asks whether the server still knows the past under which it and the device last agreed. */
export type PastQuestion = Static<typeof PastQuestion>
export const PastQuestion = Type.Object({ known: Type.String() })

export interface PastAnswer {
  book_id: string
  /** The present one. */
  past: string
  is_known: boolean
  capabilities: Capabilities
}

const Shown = Type.Optional(nullable(Type.String({ maxLength: 255 })))

/** Whoever made such a record, as the device last heard of them. */
export const HeldCreator = Type.Object({ creator_id: Id, creator_name: Shown, creator_emoji: Shown })

/** The categories and accounts of a book as a device knows them, each as if it were new. */
export type HeldEntries = Static<typeof HeldEntries>
export const HeldEntries = Type.Object({
  category: Type.Array(EntryChange, { maxItems: MOST_ENTRIES }),
  account: Type.Array(EntryChange, { maxItems: MOST_ENTRIES }),
  // Older devices don't say the rest.
  /** Whoever is or was in the book. */
  people: Type.Optional(Type.Array(HeldCreator, { maxItems: MOST_PEOPLE })),
  /** The last change of the book that the device had seen. */
  seen_seq: Type.Optional(Type.Integer({ minimum: 0, maximum: HIGHEST })),
})

const HeldRecord = Type.Object({ id: Id, version: Type.Integer({ minimum: 1, maximum: HIGHEST }) })

/** Names records that a device holds, or brings them whole. */
export type HeldRecords = Static<typeof HeldRecords>
export const HeldRecords = Type.Object({ records: Type.Array(HeldRecord, { maxItems: MOST_RECORDS }) })

/** The ids of those that the server lacks, or has in an older version only. */
export interface WantedRecords {
  wanted: string[]
}
