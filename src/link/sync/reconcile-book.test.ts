import { expect, test } from 'vitest'
import { getCachedBooks } from '../books/books'
import { emptyDevice, signInHere } from '../test-household'
import { reconcileBookSync } from './reconcile-book'
import { startSyncServer } from './test-sync-server'

test('whoever has a book downloaded knows what they may do there now', async () => {
  emptyDevice()
  await signInHere()
  const server = startSyncServer()
  server.answers['GET /api/books'] = () => [{ id: 'book-1', name: '家', role: 'editor', can_add: 0 }]
  await reconcileBookSync()
  expect(getCachedBooks()).toMatchObject([{ id: 'book-1', can_add: 0 }])
})
