/*
 * Runs readOfflineRecoveryEvidence against a made-up server that records the requests it gets. By
 * default the server confirms every change and knows a single record; a test swaps in another
 * answer where it needs a bad one. The tests cover how questions are divided and joined, which
 * answers are refused, and what happens when the active book changes midway.
 */
import { beforeEach, expect, test } from 'vitest'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { setActiveBook } from '@/storage/active-book'
import { captureIdentity } from '@/storage/identity'
import { change, transfer } from '@/storage/store/test-ledger'
import { answerRequests, emptyDevice, signInHere, type SentRequest } from '../test-household'
import { readOfflineRecoveryEvidence } from './read-evidence'

const BOOK = 'book-1'
const STATUS = 'POST /api/sync/mutation-status'
const SNAPSHOT = 'POST /api/sync/recovery-snapshot'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

const statusOf = ({ body }: SentRequest) =>
  body.events.map(({ sync_id }: OutboxEvent) => ({
    sync_id,
    state: 'COMPLETED',
    matched_request: true,
    request_hash: '0'.repeat(64),
  }))

/**
 * Spoils or replaces single fields of the first result, so each case breaks just one rule.
 */
const withStatus = (fields: object) => (request: SentRequest) => [{ ...statusOf(request)[0], ...fields }]

/** The first record is there, all others are not. */
const snapshotFor = ({ body }: SentRequest): RecoverySnapshot => ({
  book: { id: BOOK },
  capabilities: { view: true, add: true, edit: true, delete: true },
  transactions: body.transaction_ids.flatMap((id: string) =>
    id === 'r000' ? { id, book_id: BOOK, version: 1 } : [],
  ),
  missing_ids: body.transaction_ids.filter((id: string) => id !== 'r000'),
  accounts: [],
  categories: [],
  latest_seq: 5,
  ...(body.batch_ids && { batch_checks: body.batch_ids.map((id: string) => ({ id, available: true })) }),
})

/**
 * Passing undefined for `status` keeps its default, which lets a case change the snapshot alone.
 */
function answer(
  status: (request: SentRequest) => unknown = statusOf,
  snapshot: (request: SentRequest) => unknown = snapshotFor,
) {
  const sent = answerRequests({
    'GET /api/auth/me': { user: { id: 'user-1' } },
    [STATUS]: (request: SentRequest) => ({ book_id: BOOK, results: status(request) }),
    [SNAPSHOT]: (request: SentRequest) => ({ data: snapshot(request) }),
  })
  // Filters when it is called, so requests sent after `answer` returned are found too.
  return (about: string) => sent.filter(({ path }) => path.endsWith(about)).map(({ body }) => body)
}

/**
 * Padding to three digits makes text order equal number order: r002 comes before r010.
 */
const ids = (count: number) =>
  Array.from({ length: count }, (_, index) => `r${String(index).padStart(3, '0')}`)
const move = (action: 'CREATE' | 'UPDATE', batch_id: string) =>
  change(action, transfer({ id: 'r000', related_ids: ['r000', 'r001'], batch_id, book_id: BOOK }))
const read = (events: OutboxEvent[] = [], further: string[] = []) =>
  readOfflineRecoveryEvidence(BOOK, events, captureIdentity(), further)

test('much is asked in portions, and told as one answer in one order', async () => {
  const asked = answer()
  const edits = ids(101).map((id) => change('UPDATE', { id, book_id: BOOK }))
  // Reversed, the first page asks for r249 to r050 and the second for r049 to r000, so the one
  // known record arrives last and the joined lists must be sorted anew.
  const evidence = await read([...edits, move('CREATE', 'new'), move('UPDATE', 'new')], ids(250).reverse())
  expect(evidence.user_id).toBe('user-1')
  expect(evidence.results.map(({ sync_id }) => sync_id)).toEqual(
    evidence.results.map(({ sync_id }) => sync_id).sort(),
  )
  expect(evidence.snapshot).toMatchObject({
    transactions: [{ id: 'r000' }],
    missing_ids: ids(250).slice(1),
    batch_checks: [{ id: 'new', available: true }],
  })
  // 101 edits and two moves make 103 events, hence groups of 100 and 3.
  expect(asked('status').map(({ events }) => events.length)).toEqual([100, 3])
  // The edited records are all among the 250 further ones, so they add nothing to the count.
  expect(asked('snapshot').map(({ transaction_ids }) => transaction_ids.length)).toEqual([200, 50])
  // The package holds the CREATE of batch `new`, so its UPDATE needs no history.
  expect(asked('status').some((question) => question.include_transfer_history)).toBe(false)

  // Here the batch is only updated, never created in the package, so the history is asked for.
  await read([move('UPDATE', 'old')])
  expect(asked('status').at(-1)).toMatchObject({ include_transfer_history: true })
  // Without events or records no status is asked, yet one empty snapshot page is.
  await read()
  expect(asked('snapshot').at(-1)).toEqual({ book_id: BOOK, transaction_ids: [] })
})

test('an answer that is not whole proves nothing', async () => {
  const events = [move('CREATE', 'new')]
  // Each case is the expected refusal followed by the arguments for `answer`. The refusals may be
  // parts of the full sentence, because toThrow looks for the text within it.
  const cases: [refusal: string, ...Parameters<typeof answer>][] = [
    ['云端原请求状态不完整，不能认领', () => []],
    ...[{ sync_id: 'x' }, { state: 'LOST' }, { matched_request: 1 }, { request_hash: 'A' }].map(
      (fields): [string, ...Parameters<typeof answer>] => [
        '云端原请求状态无效，不能认领',
        withStatus(fields),
      ],
    ),
    ['云端流水存在性证明不完整', undefined, (request) => ({ ...snapshotFor(request), missing_ids: [] })],
    [
      '未提供完整转账批次核验',
      undefined,
      (request) => ({ ...snapshotFor(request), batch_checks: undefined }),
    ],
  ]
  for (const [refusal, ...answers] of cases) {
    answer(...answers)
    await expect(read(events)).rejects.toThrow(refusal)
  }

  // 201 records need two pages; the sequence reads 5 on the first and 6 on the second, so the
  // pages can't be joined.
  let latest_seq = 5
  answer(undefined, (request) => ({ ...snapshotFor(request), latest_seq: latest_seq++ }))
  await expect(read([], ids(201))).rejects.toThrow('云端在分页核验期间发生变化，请重新核验')

  // One record more than the 1000 allowed, then one id a character longer than the 255 allowed.
  // Both are refused before a snapshot is asked for.
  const asked = answer()
  for (const further of [ids(1001), ['x'.repeat(256)]]) {
    await expect(read([], further)).rejects.toThrow('关联流水过多或标识无效，请保留恢复材料')
  }
  expect(asked('snapshot')).toEqual([])
})

test('whoever turns to another book hears nothing', async () => {
  // The book changes while the status request is being answered, so the reply reaches a device
  // that has already moved on.
  answer((request) => {
    setActiveBook('book-2')
    return statusOf(request)
  })
  await expect(read([move('CREATE', 'new')])).rejects.toThrow(/账号或账本已切换/)
})
