/*
 * Checks that background work reports a failing database through console.error and does not throw.
 * Each test gets a fresh folder, database and app, starts the work, and closes the database at the
 * point where the next write has to fail.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import fastify from 'fastify'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openDatabase, type Database } from '../database/database'
import type { App } from '../requests/serve'
import { ageMessages } from './chat/forget'
import { createJobs } from './drafts/jobs'

// What the server does by itself has nobody who would hear of a failure, and an error that nobody catches ends it.

let folder: string
let database: Database
let app: App

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'no-database-'))
  database = openDatabase(folder)
  app = fastify()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

// The database is not closed here, since both tests have done that themselves.
afterEach(async () => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  await app.close()
  rmSync(folder, { recursive: true })
})

test('the server goes on when old messages can not be deleted', () => {
  // The fake clock must be in place before ageMessages sets its timer, or advancing it would do
  // nothing.
  vi.useFakeTimers()
  ageMessages(app, database)
  database.close()
  vi.advanceTimersByTime(2 * 60 * 60_000)
  expect(console.error).toHaveBeenCalledTimes(2)
})

test('the server goes on when the end of a job can not be written down', async () => {
  database.run(
    `INSERT INTO users (id, phone, password, invite_code, created_at) VALUES ('me', '1', '', '', '')`,
  )
  database.run(`INSERT INTO books (id, name, currency, created_at) VALUES ('home', '', 'CNY', '')`)
  database.run(
    `INSERT INTO ai_drafts (id, user_id, book_id, kind, request_key, request, result, created_at)
     VALUES ('draft', 'me', 'home', 'text', '', '{}', 'null', '')`,
  )
  const jobs = createJobs(app, database, {
    text: async () => {
      // Closed while the job runs, so that it could still start and only storing its result fails.
      database.close()
      return { result: {} }
    },
  })
  jobs.start('draft')
  // Nothing here awaits the job itself, so the report is polled for.
  await vi.waitFor(() =>
    expect(console.error).toHaveBeenCalledWith('A job was left unfinished:', expect.anything()),
  )
})
