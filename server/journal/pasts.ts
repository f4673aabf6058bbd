import { randomUUID } from 'node:crypto'
import type { Database } from '../database/database'

const DRAWN_EVERY_MS = 60 * 60_000

export type Pasts = ReturnType<typeof createPasts>

/**
 * Names the past that the server can tell of, anew with each start and after each hour. A device remembers the name under
 * which the two last agreed. When the household's data came back from an older backup, the server no longer knows that
 * name: what the device has seen since is lost here.
 */
export function createPasts(database: Database) {
  let present = draw()

  function draw() {
    const id = randomUUID()
    database.run('INSERT INTO pasts (id) VALUES (?)', id)
    return { id, drawnAt: Date.now() }
  }

  function drawAgain() {
    try {
      present = draw()
    } catch (error) {
      // On a full disk the books can still be read.
      console.error('The past keeps its name:', error)
    }
  }

  return {
    present(): string {
      if (Date.now() - present.drawnAt >= DRAWN_EVERY_MS) drawAgain()
      return present.id
    },
    isKnown: (id: string) => database.get('SELECT 1 FROM pasts WHERE id = ?', id) !== undefined,
  }
}
