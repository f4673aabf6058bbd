import { beforeEach, describe, expect, test } from 'vitest'
import type { OutboxEntity, PushedEvent } from '@/ledger/outbox-event'
import { setActiveBook } from '@/storage/active-book'
import { fetchRecoverySnapshot, verifyCloudAccount } from './recovery-requests'
import {
  fetchBootstrapPage,
  fetchDeltaPage,
  fetchMutationStatus,
  fetchServerHealth,
  pushEventBatch,
} from './sync-requests'
import { slowLine } from './test-sync-server'
import { answerRequests, emptyDevice, refusal, signInHere } from '../test-household'

const event = (entity_type: OutboxEntity = 'transaction') =>
  ({ sync_id: 's', action: 'CREATE', entity_type, payload: {}, client_timestamp: 1 }) as PushedEvent

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

describe('a push', () => {
  test('takes 500 changes, and a corrected balance goes by the careful way', async () => {
    const reply = { data: { processed_sync_ids: ['s'], rejected: [] } }
    const sent = answerRequests({
      'POST /api/sync/batch-push': reply,
      'POST /api/sync/batch-push-conditional': reply,
    })
    expect(await pushEventBatch(Array(500).fill(event()))).toEqual(reply.data)
    await pushEventBatch([event(), event('account_adjust')])
    expect(sent.map(({ path }) => path)).toEqual(['/api/sync/batch-push', '/api/sync/batch-push-conditional'])
    await expect(pushEventBatch(Array(501).fill(event()))).rejects.toThrow('每批同步最多 500 个操作')
  })

  test('tells an old server from a refusal', async () => {
    answerRequests({
      'POST /api/sync/batch-push': refusal(405),
      'POST /api/sync/batch-push-conditional': refusal(405),
    })
    await expect(pushEventBatch([event()])).rejects.toThrow('批量同步请求失败')
    await expect(pushEventBatch([event('account_adjust')])).rejects.toThrow('云端尚不支持安全调账')
  })
})

test('a server that answers slowly is there', async () => {
  answerRequests({ 'GET /api/health': { status: 'ok' } })
  slowLine(5)
  expect(await fetchServerHealth()).toEqual({ status: 'ok' })
})

test('an answer for the book that was left is not applied', async () => {
  answerRequests({
    'GET /api/sync/delta': () => {
      setActiveBook('book-2')
      return { data: {} }
    },
  })
  await expect(fetchDeltaPage('book-1')).rejects.toThrow('账号或账本已切换，同步响应未应用')
})

test('the pages of a book say which they are', async () => {
  const page = { book_id: 'book-1', rows: [] }
  const sent = answerRequests({ 'GET /api/sync/bootstrap': page, 'GET /api/sync/delta': {} })
  expect(await fetchBootstrapPage('book-1', 'a&b')).toEqual(page)
  await fetchDeltaPage('book-1')
  expect(sent.map(({ query }) => query)).toEqual([
    { book_id: 'book-1', limit: '500', cursor: 'a&b' },
    { book_id: 'book-1', limit: '500', since_seq: '0' },
  ])
  await expect(fetchBootstrapPage('book-2')).rejects.toThrow('同步响应不属于指定账本')
})

test('the history of transfers is asked for only by those who need it', async () => {
  const sent = answerRequests({
    'POST /api/sync/mutation-status': { data: { book_id: 'book-1', results: [] } },
  })
  await fetchMutationStatus('book-1', [event()])
  await fetchMutationStatus('book-1', [event()], true)
  expect(sent.map(({ body }) => body.include_transfer_history)).toEqual([undefined, true])
})

describe('a repair', () => {
  const snapshot = {
    book: { id: 'book-1' },
    capabilities: { view: true, add: true, edit: false, delete: false },
    transactions: [{ id: 'r', book_id: 'book-1', version: 1 }],
    missing_ids: [],
    accounts: [],
    categories: [],
    latest_seq: 0,
  }

  test.each([
    ['a whole snapshot', {}, true],
    ['one that may not be seen', { capabilities: { ...snapshot.capabilities, view: false } }, false],
    ['one of another book', { book: { id: 'book-2' } }, false],
    ['a record without a version', { transactions: [{ id: 'r', book_id: 'book-1' }] }, false],
    ['no snapshot', { latest_seq: '0' }, false],
  ])('takes or leaves %s', async (_, difference, taken) => {
    answerRequests({ 'POST /api/sync/recovery-snapshot': { data: { ...snapshot, ...difference } } })
    const asked = fetchRecoverySnapshot('book-1', ['r'])
    if (taken) expect(await asked).toEqual(snapshot)
    else await expect(asked).rejects.toThrow('云端恢复快照无效，尚未修改本地数据')
  })

  test('needs the user of this device', async () => {
    answerRequests({ 'GET /api/auth/me': { user: { id: 'user-1' } } })
    expect(await verifyCloudAccount()).toBe('user-1')
    answerRequests({ 'GET /api/auth/me': { user: { id: 'user-2' } } })
    await expect(verifyCloudAccount()).rejects.toThrow('云端账号与本机会话不一致，已取消恢复')
  })
})
