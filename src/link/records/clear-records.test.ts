/*
 * Checks that clearing a book stops while changes wait in the outbox, and that success is reported
 * only after the deletions have been pulled. The password check, the clearing and the delta pages
 * are answered by stubs.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { enqueueMutation } from '@/storage/outbox'
import { answerRequests, emptyDevice, refusal, signInHere } from '../test-household'
import { clearRecords } from './clear-records'

// No sync really runs, so a queued change is still in the outbox when clearing looks there.
vi.mock('../sync/sync-engine', () => ({ syncNow: vi.fn(async () => false) }))

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

test('a book with changes that the server has not taken is not cleared', async () => {
  await enqueueMutation('CREATE', { id: 'noodles', type: 'EXPENSE', amount: '12', trans_date: '2026-05-01' })
  const sent = answerRequests({ 'POST /api/auth/verify-password': { status: 'ok' } })
  await expect(clearRecords('correct horse')).rejects.toThrow('还有没同步或待核对的改动')
  expect(sent.map(({ path }) => path)).not.toContain('/api/transactions/action/clear-all')
})

test('nothing is reported before the deletions are here', async () => {
  let seq = 0
  const page = (has_more: boolean) => ({
    data: {
      book_id: 'book-1',
      latest_seq: ++seq,
      has_more,
      changes: [{ seq, entity_type: 'transaction', entity_id: 'x', action: 'DELETE', payload: {} }],
    },
  })
  // `seq < 24` is worked out before `page` raises `seq`: the first 24 calls see 0 to 23 and
  // promise more, the 25th sees 24 and ends it.
  const sent = answerRequests({
    'POST /api/auth/verify-password': { status: 'ok' },
    'POST /api/transactions/action/clear-all': { message: '已清空' },
    'GET /api/sync/delta': () => page(seq < 24),
    'GET /api/categories': [],
    'GET /api/accounts': [],
  })
  expect(await clearRecords('correct horse')).toBe('已清空')
  expect(sent.filter(({ path }) => path === '/api/sync/delta')).toHaveLength(25)

  answerRequests({
    'POST /api/auth/verify-password': { status: 'ok' },
    'POST /api/transactions/action/clear-all': { message: '已清空' },
    'GET /api/sync/delta': refusal(503),
  })
  vi.spyOn(console, 'warn').mockReturnValue()
  // The server has already cleared the book here; the pull neither completes nor brings anything,
  // so the loop gives up instead of asking forever.
  await expect(clearRecords('correct horse')).rejects.toThrow('还没有收到全部删除')
})
