import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'
import type { Right } from '@/ledger/rights'
import { openDatabase, type Database } from '../database/database'
import { openLogin } from '../people/logins'
import { createApp } from '../server'
import { createAuthenticator } from './authenticator'
import { openEncryptedAreas } from './encrypted-areas'
import { addMember, addPerson } from './family-things'
import { createWithRoutes } from './registered-routes'
import type { Need } from './who-may-ask'

const PAGE = 'http://localhost'

const KEEPS_BOOKS: readonly Right[] = ['view', 'add', 'edit', 'delete', 'export']

const editorWithout = (missing: Right) => ({
  role: 'editor',
  may: KEEPS_BOOKS.filter((right) => right !== missing),
  rights: { [`can_${missing}`]: 0 },
})

/** The others in the family's book, and what they may do there. */
const MEMBERS: Record<string, { role: string; may: readonly Right[]; rights?: Record<string, number> }> = {
  onlooker: { role: 'viewer', may: ['view', 'export'] },
  stranger: { role: 'from the future', may: [] },
  admin: { role: 'admin', may: [...KEEPS_BOOKS, 'manage'] },
  'no-add': editorWithout('add'),
  'no-edit': editorWithout('edit'),
  'no-delete': editorWithout('delete'),
  'no-export': editorWithout('export'),
}

const needsOf = (may: readonly Right[]): Need[] => {
  const writes = may.includes('add') || may.includes('edit')
  return ['nothing', 'login', 'membership', ...may, ...(writes ? (['add or edit'] as const) : [])]
}

/** Everybody who asks, and what they have. The owner may do everything, whatever else is said of them. */
export const ASKERS: Record<string, readonly Need[]> = {
  nobody: ['nothing'],
  outsider: ['nothing', 'login'],
  leaver: ['nothing', 'login'],
  ...Object.fromEntries(Object.entries(MEMBERS).map(([name, { may }]) => [name, needsOf(may)])),
  ours: needsOf([...KEEPS_BOOKS, 'manage', 'clear']),
}

/**
 * The server of a family. Whatever is the family's has the id `ours`, from its book to a receipt, and so has the one who
 * owns it all. An `onlooker` and others are in its book too; an `outsider` is not, and a `leaver` no longer. All that is
 * theirs has their name for an id.
 */
export async function openFamily() {
  const folder = mkdtempSync(join(tmpdir(), 'family-'))
  const database = openDatabase(folder)
  const { app, routes } = await createWithRoutes(() => createApp(database, folder))
  afterAll(async () => {
    await app.close()
    database.close()
    rmSync(folder, { recursive: true })
  })

  const people = Object.keys(ASKERS).slice(1)
  for (const id of [...people, 'aunt']) addPerson(database, id)
  for (const [id, { role, rights }] of Object.entries(MEMBERS)) addMember(database, 'ours', id, role, rights)
  addMember(database, 'ours', 'leaver', 'admin', { left_at: '2026-05-02' })
  addMember(database, 'ours', 'aunt', 'viewer')
  database.run(
    `UPDATE members SET can_add = 0, can_edit = 0, can_delete = 0, can_export = 0 WHERE role = 'owner'`,
  )
  // So one person owes another all that was spent, however many there are.
  database.run(`UPDATE members SET is_settlement_participant = 0 WHERE user_id <> 'onlooker'`)
  database.run(
    `INSERT INTO invitations VALUES ('FAM-AUNT22', 'aunt', 'aunt', 'editor', 1, 1, '2030-01-01', '2026-05-01')`,
  )
  const logins = new Map(people.map((id) => [id, { authorization: `Bearer ${openLogin(database, id)}` }]))

  const phones = new Map(people.map((id) => [id, createAuthenticator(id)]))
  for (const [id, { key }] of phones) {
    database.run(`INSERT INTO passkeys VALUES (?, ?, 'localhost', ?, 0, '[]')`, id, id, key)
  }

  const signDrafts = await openEncryptedAreas(database, people)

  /** What someone's phone signs for a request that wants it. */
  async function sign(person: string, url: string, headers?: Record<string, string>) {
    if (url.startsWith('/api/v1/encrypted/')) return signDrafts(person, url)
    const [, step] = /webauthn\/(\w+)\/verify$/.exec(url) ?? []
    const phone = phones.get(person)
    if (!step || !phone) return undefined
    const reply = await app.inject({
      method: 'POST',
      url: url.replace('verify', 'options'),
      headers,
      payload: {},
    })
    return step === 'registration'
      ? createAuthenticator().register(reply.json(), PAGE)
      : phone.prove(reply.json(), PAGE)
  }

  /** What someone's request says about them. Their vault is open, where it has to be. */
  async function headersOf(person: string, url: string) {
    const headers = logins.get(person)
    if (!headers || !url.startsWith('/api/v1/portfolio/')) return headers
    const verify = '/api/v1/portfolio/vault/verify-pin'
    const reply = await app.inject({ method: 'POST', url: verify, headers, payload: { pin: '1234' } })
    return { ...headers, origin: PAGE, 'x-vault-token': reply.json().vault_token }
  }

  /** Tells what someone's request leads to, and undoes it. */
  async function ask(person: string, request: string, book: string, body?: object) {
    const [method, url] = addressOf(request)
    const headers = await headersOf(person, url)
    const signed = await sign(person, url, headers)
    // What members keep for themselves in the book is theirs to change there.
    const keeper = [book, (body as { book_id?: string })?.book_id].includes('ours') ? person : ''
    const written = countWrites(database)
    database.run('BEGIN')
    const reply = await app.inject({
      method,
      url,
      query: { book_id: book, device_id: person },
      headers,
      payload: signed ? { ...body, ...signed } : body,
    })
    // Nearly all that is asked here writes nothing, and to read a whole database takes long.
    const hasWritten = countWrites(database) > written
    const after = hasWritten ? listThings(database, keeper) : []
    database.run('ROLLBACK')
    const before = hasWritten ? listThings(database, keeper) : []
    if (reply.statusCode >= 500) throw new Error(`The server failed when ${person} asked for ${request}.`)
    return {
      // A push is answered although it refuses its events, each by itself.
      status: reply.body.includes('"rejected":[{') ? 403 : reply.statusCode,
      text: reply.body,
      changes: [
        ...before.filter((thing) => !after.includes(thing)).map((thing) => `- ${thing}`),
        ...after.filter((thing) => !before.includes(thing)).map((thing) => `+ ${thing}`),
      ],
    }
  }

  return { app, database, routes, ask }
}

/** Where a request of the tables goes: what it names by its id is the family's. */
export const addressOf = (request: string) =>
  request.replace(/:\w+=/g, '').replace(/:\w+/g, 'ours').split(' ') as [method: 'GET', url: string]

const countWrites = (database: Database) =>
  database.get<{ count: number }>('SELECT total_changes() AS count')!.count

/**
 * All rows that name something of the family's, without what `keeper` keeps for themselves. A row that was only sent out to
 * the devices again is still the same.
 */
function listThings(database: Database, keeper: string): string[] {
  const tables = database.all<{ name: string }>(
    `SELECT name FROM sqlite_schema WHERE type IN ('table', 'view') AND name NOT IN ('changes', 'repeats')`,
  )
  return tables.flatMap(({ name }) =>
    database
      .all<{ user_id?: string; payload?: string }>(`SELECT * FROM ${name}`)
      .filter((row) => Object.values(row).includes('ours') && (row.user_id !== keeper || name === 'members'))
      .map((row) => `${name} ${row.payload ?? JSON.stringify({ ...row, seq: undefined })}`),
  )
}
