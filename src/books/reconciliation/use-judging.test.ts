import { effectScope, nextTick, shallowRef, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { emptyDevice, signInHere, until } from '@/link/test-household'
import { enqueueMutation } from '@/storage/outbox'
import { saveFile } from '@/ui/save-file'
import { useJudging } from './use-judging'
import type { Statement } from './use-statement'

vi.mock('@/ui/save-file', () => ({ saveFile: vi.fn(async () => true) }))

let screen: EffectScope

const recordMeal = (id: string, trans_date = '2026-05-01') =>
  enqueueMutation('CREATE', { id, type: 'EXPENSE', amount: '28', trans_date, notes: '面馆' })

beforeEach(async () => {
  vi.clearAllMocks()
  emptyDevice()
  await signInHere()
  await recordMeal('lunch')
})
afterEach(() => screen.stop())

/** Two payments that could be the same record. */
async function judged(days = ['2026-05-01', '2026-05-02', '?']) {
  const rows = [['日期', '金额'], ...days.map((day) => [day, '-28'])]
  const table = { above: '', rows }
  const statement = shallowRef<Statement>({ source: { name: '五月.csv', sha256: 'abc' }, table })
  screen = effectScope()
  const tool = screen.run(() => useJudging(statement))!
  Object.assign(tool.columns, { date: 0, amount: 1 })
  tool.scope.dateToleranceDays = 1
  await nextTick()
  await tool.list()
  return tool
}

const exported = () => vi.mocked(saveFile).mock.lastCall?.[1].text().then(JSON.parse)

test('a record is that of one row, and the file says what became of every row', async () => {
  const { decide, isChosenElsewhere, save, saved } = await judged()
  decide('row-2', 'lunch')
  expect([isChosenElsewhere('lunch', 'row-2'), isChosenElsewhere('lunch', 'row-3')]).toEqual([false, true])
  await save()
  expect(saved.value).toBe(true)
  expect(await exported()).toMatchObject({
    identity: { userId: 'user-1', bookId: 'book-1' },
    source: { name: '五月.csv', sha256: 'abc' },
    dateToleranceDays: 1,
    mapping: { date: 0, amount: 1, direction: -1 },
    rows: [
      { decision: 'lunch', candidateIds: ['lunch'] },
      { decision: 'REVIEW_REQUIRED', candidateIds: ['lunch'] },
      { decision: 'REJECTED', candidateIds: [] },
    ],
  })

  decide('row-2', '')
  decide('row-3', 'lunch')
  decide('row-2', 'IGNORE')
  expect(saved.value).toBe(false)
  await save()
  expect((await exported()).rows.map(({ decision }: { decision: string }) => decision)).toEqual([
    'IGNORE',
    'lunch',
    'REJECTED',
  ])
})

test('what is decided while the file is written waits for the next one', async () => {
  const { decide, save, saved } = await judged()
  decide('row-2', 'lunch')
  vi.mocked(saveFile).mockImplementationOnce(async () => {
    decide('row-3', 'IGNORE')
    return true
  })
  await save()
  expect(saved.value).toBe(false)
  await save()
  expect(saved.value).toBe(true)
  expect((await exported()).rows[1]).toMatchObject({ decision: 'IGNORE' })
})

test('whoever leaves gets the file all the same', async () => {
  const { decide, save } = await judged()
  decide('row-2', 'lunch')
  const done = save()
  screen.stop()
  await done
  expect((await exported()).rows[0]).toMatchObject({ decision: 'lunch' })
})

test('nothing is exported about a ledger that has changed since', async () => {
  const { decide, decisions, save, savingFailure } = await judged()
  decide('row-2', 'NO_MATCH')
  await recordMeal('supper')
  await save()
  expect(savingFailure.value).toBe('账本已变化，请重新生成匹配并审核')
  expect(saveFile).not.toHaveBeenCalled()
  expect(decisions.size).toBe(1)
})

test('whoever chooses other columns or another scope begins anew', async () => {
  const tool = await judged()
  tool.decide('row-2', 'lunch')
  tool.scope.accountId = 'card'
  await nextTick()
  expect([tool.judged.value, tool.decisions.size, tool.isChosenElsewhere('lunch', 'row-3')]).toEqual([
    undefined,
    0,
    false,
  ])

  tool.scope.dateToleranceDays = 8
  await nextTick()
  await tool.list()
  expect(tool.listingFailure.value).toBe('日期容差应为0至7天')

  tool.scope.dateToleranceDays = 1
  await nextTick()
  const listing = tool.list()
  tool.columns.date = 1
  await until(() => !tool.listing.value)
  await listing
  expect(tool.judged.value).toBeUndefined()
})

test('what is certain of many rows is decided at once', async () => {
  await recordMeal('late', '2026-05-08')
  await recordMeal('later', '2026-05-11')
  // The bank calls it a payment. Nobody can say that the book lacks it.
  await enqueueMutation('CREATE', {
    id: 'out',
    type: 'TRANSFER',
    business_kind: 'TRANSFER_OUT',
    batch_id: 'move',
    amount: '28',
    trans_date: '2026-05-23',
    account_id: 'card',
    transfer: { id: 'in', account_id: 'cash' },
    related_ids: ['out', 'in'],
  })
  // Two rows could be the first meal.
  const { pairs, missing, decideAll, decisions, decide } = await judged([
    '2026-05-01',
    '2026-05-02',
    '2026-05-08',
    '2026-05-11',
    '2026-05-20',
    '2026-05-21',
    '2026-05-22',
    '?',
  ])
  decide('row-5', 'IGNORE')
  decide('row-6', 'NO_MATCH')
  decideAll(pairs.value)
  decideAll(missing.value)
  expect([...decisions]).toEqual([
    ['row-5', 'IGNORE'],
    ['row-6', 'NO_MATCH'],
    ['row-4', 'late'],
    ['row-7', 'NO_MATCH'],
  ])
  expect([pairs.value, missing.value]).toEqual([[], []])
})
