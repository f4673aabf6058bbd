import type { FinancialCheckpoint, ProjectionInputs } from '@/ledger/checkpoint'
import type { Device } from './device'
import type { Person } from './household'

export const NOTHING_LOCAL: ProjectionInputs = { intents: [], events: [], requiredSeq: 0 }

/** What a device would work out its own figures from. */
export async function downloadCheckpoint(person: Person, { bookId }: Device): Promise<FinancialCheckpoint> {
  const path = `/api/sync/financial-checkpoint?book_id=${bookId}`
  return { ...(await person.get(path)).body.data, saved_at: 0 }
}
