import { randomBytes } from 'node:crypto'
import type { Database } from '../database/database'
import { seal, unseal } from '../database/sealed'
import { digestOf } from '../requests/digest'

// The secret part of the private address `/ledger/<id>/`, which opens the ledger in borrowed browsers.

/** Nothing until the first one is made. */
export function readWebEntry(database: Database): string | undefined {
  const entry = database.get<{ secret: Buffer }>('SELECT secret FROM web_entry')
  return entry && unseal(database, entry.secret).toString('base64url')
}

/** The former address is dead, with every login that was made there. */
export function renewWebEntry(database: Database): string {
  const secret = randomBytes(32)
  database.run(
    'INSERT INTO web_entry (only_one, secret) VALUES (1, ?) ON CONFLICT DO UPDATE SET secret = excluded.secret',
    seal(database, secret),
  )
  database.run('DELETE FROM logins WHERE by_web_entry')
  return secret.toString('base64url')
}

export function isWebEntry(database: Database, id: string): boolean {
  const present = readWebEntry(database)
  return present !== undefined && digestOf(id) === digestOf(present)
}
