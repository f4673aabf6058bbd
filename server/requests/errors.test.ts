/*
 * Makes the database run out of room during a registration and checks the answer and what is left
 * behind, with requests injected into the app.
 */
import { tmpdir } from 'node:os'
import { expect, test, vi } from 'vitest'
import { createApp } from '../server'
import { bookWith } from '../testing/book-with'

test('a full disk is named, and keeps nothing by halves', async () => {
  // `explainError` logs a full disk, which would clutter the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { database } = bookWith('CNY', [])
  const app = createApp(database, tmpdir())
  const register = async () => {
    const payload = { phone: '13900000001', password: 'noodles' }
    const reply = await app.inject({ method: 'POST', url: '/api/auth/register', payload })
    return [reply.statusCode, reply.json().detail]
  }
  // No more than it has already.
  database.get('PRAGMA max_page_count = 1')
  expect(await register()).toEqual([507, '服务器的磁盘已满，请先清理出空间'])
  database.get('PRAGMA max_page_count = 100000')
  // The same phone can register now, so the failed attempt has left no account.
  expect(await register()).toEqual([200, undefined])
  await app.close()
})
