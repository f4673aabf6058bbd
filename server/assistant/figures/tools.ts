import type { Static, TObject } from 'typebox'
import type { Membership } from '../../books/books'
import type { Database } from '../../database/database'
import type { Answer } from '../answers/answer'

/** The book of the question, and what was asked. */
export interface Asked {
  database: Database
  book: Membership
  message: string
  today: string
}

/**
 * A function over a book. It writes nothing, and what it gives is exact: the words hold every figure, the card is complete.
 * The rules call it, and a model may.
 */
export interface Tool<Wishes extends TObject = TObject> {
  name: string
  /** For a model: when to take it. */
  description: string
  parameters: Wishes
  run(asked: Asked, wishes: Static<Wishes>): Answer | Promise<Answer>
}

export const TOOLS: Tool[] = []
