/*
 * Runs balance corrections through `mutate` against a small real ledger, from a staged and
 * activated checkpoint to the log entry and its final state. The amounts are tied together: the
 * projected balance is the opening 10000 less 1250 spent, so 8750, and every correction must start
 * from exactly that. Cases that are turned down must also leave the store as it was.
 */
import { beforeEach, expect, test } from 'vitest'
import type { BalanceAdjustment } from '@/ledger/outbox-event'
import { stageFinancialCheckpoint } from '../mirror/checkpoint'
import { adjustmentLogKey, cursorKey } from '../store/meta-keys'
import type { LocalStore } from '../store/store'
import { BOOK, change, contents, openLedger, record } from '../store/test-ledger'
import { acknowledge } from './acknowledge'
import { activateFinancialCheckpoint } from './activate-checkpoint'
import { mutate } from './mutate'
import { rejectEvents } from './rejections'

let store: LocalStore

const ignore = () => {}

/** The account opened with 100.00, of which 12.50 were spent since. */
beforeEach(async () => {
  store = openLedger()
  const accounts = [{ id: 'cash', book_id: BOOK, name: '现金', initial_balance_minor: 10000 }]
  const page = { book_id: BOOK, snapshot_id: 's1', seq: 5, currency: 'CNY', total: 0, rows: [], accounts }
  await stageFinancialCheckpoint(store, { ...page, has_more: false }, null, {}, ignore)
  await activateFinancialCheckpoint(store, BOOK, 's1', ignore)
  await mutate(store, change('CREATE', record({ account_id: 'cash' })))
})

/** Counted: 80.00 in the purse instead of 87.50. */
const adjustment = (fields: Partial<BalanceAdjustment> = {}) => {
  const payload: BalanceAdjustment = {
    account_id: 'cash',
    book_id: BOOK,
    adjustment_schema: 1,
    currency: 'CNY',
    new_balance: '80.00',
    new_balance_minor: 8000,
    expected_balance_minor: 8750,
    expected_initial_minor: 10000,
    result_initial_minor: 9250,
    remark: '数过了',
    ...fields,
  }
  return change('CREATE', payload, 'account_adjust')
}

test('a corrected balance is booked on what the person saw, and can be corrected again', async () => {
  const event = adjustment()
  await mutate(store, event)
  const log = async () => (await contents(store)).meta[adjustmentLogKey(BOOK, event.sync_id)]
  expect(await log()).toMatchObject({
    previous_balance: '87.50',
    new_balance: '80.00',
    diff_amount: '-7.50',
    diff_amount_minor: -750,
    state: 'PENDING',
  })
  // The second correction builds on the first while that is still unsent: -100 - 8000 = -8100, and
  // 9250 - 8100 = 1150.
  const again = {
    new_balance: '-1',
    new_balance_minor: -100,
    expected_balance_minor: 8000,
    expected_initial_minor: 9250,
    result_initial_minor: 1150,
  }
  await mutate(store, adjustment(again))
  // Only the first event is acknowledged, so only its log is looked at.
  await acknowledge(store, [event.sync_id])
  expect(await log()).toMatchObject({ state: 'SYNCED' })
})

test('a refused correction is marked in its log', async () => {
  const event = adjustment()
  await mutate(store, event)
  await rejectEvents(store, [{ sync_id: event.sync_id, code: 'BALANCE_CHANGED', message: '' }])
  const { meta } = await contents(store)
  expect(meta[adjustmentLogKey(BOOK, event.sync_id)]).toMatchObject({ state: 'REJECTED' })
  // Until someone has decided on the refused correction, another one on the same account is not
  // accepted.
  await expect(mutate(store, adjustment())).rejects.toThrow('存在待核对操作')
})

// Each row breaks one rule: 10000 is the opening balance and not the current 8750, the opening
// balance should come out at 9250 and not 9999, and 81.00 does not match 8000 minor units.
test.each<[string, Partial<BalanceAdjustment>]>([
  ['调账账户或币种无效', { account_id: 'gone' }],
  ['调账账户或币种无效', { currency: 'USD' }],
  ['余额已被其他页面或流水修改', { expected_balance_minor: 10000 }],
  ['余额已被其他页面或流水修改', { expected_initial_minor: 8750 }],
  ['调账金额计算无效或超出安全范围', { result_initial_minor: 9999 }],
  ['调账金额计算无效或超出安全范围', { new_balance: '81.00' }],
  ['调账备注最多 255 字', { remark: '长'.repeat(256) }],
])('%s', async (message, fields) => {
  const before = await contents(store)
  await expect(mutate(store, adjustment(fields))).rejects.toThrow(message)
  expect(await contents(store)).toEqual(before)
})

test('no balance is corrected while the server knows more', async () => {
  // The feed has reached 6 while the checkpoint stands at 5, so the projected balance might lack
  // something.
  await store.transaction(['meta'], 'readwrite', ({ meta }) => meta.set(cursorKey(BOOK), 6))
  await expect(mutate(store, adjustment())).rejects.toThrow('财务基线待更新')
})
