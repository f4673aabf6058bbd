import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { TransactionRow } from '@/ledger/types'
import { createTransaction, deleteTransaction } from '@/link/records/entries'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { cacheEntryMetadata } from '@/storage/intake'
import { listOutbox } from '@/storage/outbox'
import { getActiveRow } from '@/storage/views'
import { globalDialog } from '@/ui/dialogs/dialogs'
import EditTransactionModal from './EditTransactionModal.vue'

let sheet: VueWrapper

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  answerRequests({})
  await cacheEntryMetadata('category', [
    { id: 'food', name: '餐饮', type: 'EXPENSE', icon_key: 'food' },
    { id: 'salary', name: '工资', type: 'INCOME', icon_key: 'money' },
  ])
  await cacheEntryMetadata('account', [
    { id: 'cash', name: '现金' },
    { id: 'card', name: '工资卡' },
  ])
})
afterEach(() => sheet.unmount())

async function open(row: TransactionRow) {
  sheet = mount(EditTransactionModal, {
    props: {
      modelValue: true,
      transaction: row,
      'onUpdate:modelValue': (modelValue: boolean) => sheet.setProps({ modelValue }),
    },
    attachTo: document.body,
  })
  await flushPromises()
}

const isClosed = () => !sheet.find('[role=dialog]').exists()

const press = (text: string) =>
  sheet
    .findAll('button')
    .find((button) => button.text().includes(text))!
    .trigger('click')

const category = () => sheet.get('[aria-label=分类] [aria-pressed=true]').text()
const notes = () => sheet.get<HTMLTextAreaElement>('textarea[aria-label=备注]')

test('who corrects a typo moves no money, though the account has been deleted', async () => {
  const row = await createTransaction({
    type: 'EXPENSE',
    amount: 30,
    trans_date: '2027-01-05',
    account_id: 'card',
    account_name: '工资卡',
    notes: '午反',
  })
  await cacheEntryMetadata('account', [{ id: 'cash', name: '现金' }])
  await open(row)
  expect(sheet.text()).toContain('工资卡')
  await notes().setValue('午饭')
  await press('保存修改')
  await until(isClosed)
  expect(getActiveRow(row.id)).toMatchObject({ notes: '午饭', account_id: 'card', amount: 30 })
  const [, change] = await listOutbox()
  expect(change).toMatchObject({ action: 'UPDATE', intent: { notes: '午饭' } })
  expect(change!.intent).not.toHaveProperty('account_id')
})

test('another type takes its first category, and the way back leads to the own one', async () => {
  const row = await createTransaction({
    type: 'EXPENSE',
    amount: 30,
    trans_date: '2027-01-05',
    category_id: 'food',
    category_name: '餐饮',
  })
  await open(row)
  await press('收入')
  expect(category()).toBe('工资')
  await press('支出')
  expect(category()).toBe('餐饮')
  await press('保存修改')
  await until(isClosed)
  expect(await listOutbox()).toHaveLength(1)
})

test('the calculator adds to the amount', async () => {
  const row = await createTransaction({ type: 'EXPENSE', amount: 30, trans_date: '2027-01-05' })
  await open(row)
  await press('算盘计算器')
  for (const key of ['+', '5', '=', '完成']) {
    await sheet
      .findAll('[aria-label=金额算盘与追加计算] button')
      .find((button) => [button.text(), button.attributes('aria-label')].includes(key))!
      .trigger('click')
  }
  await press('保存修改')
  await until(isClosed)
  expect(getActiveRow(row.id)).toMatchObject({ amount: 35, amount_minor: 3500 })
})

test('a refused change keeps what was typed', async () => {
  const row = await createTransaction({ type: 'EXPENSE', amount: 30, trans_date: '2027-01-05' })
  await open({ ...row, id: 'elsewhere' })
  await notes().setValue('午饭')
  await press('保存修改')
  await until(() => globalDialog.visible)
  expect(globalDialog).toMatchObject({
    title: '修改流水失败',
    message: '流水尚未加载，请刷新当前账本后重试',
  })
  expect(notes().element.value).toBe('午饭')
  globalDialog.resolve?.(true)
})

test('who saves a record that was deleted meanwhile reads that it is gone', async () => {
  const row = await createTransaction({ type: 'EXPENSE', amount: 30, trans_date: '2027-01-05' })
  await open(row)
  await deleteTransaction(row.id)
  await press('保存修改')
  await until(() => globalDialog.visible)
  expect(globalDialog.message).toBe('这笔流水已在别处删除')
  expect(isClosed()).toBe(false)
  globalDialog.resolve?.(true)
})

test('a press on the sheet as it fades away changes nothing more', async () => {
  const row = await createTransaction({ type: 'EXPENSE', amount: 30, trans_date: '2027-01-05' })
  await open(row)
  await notes().setValue('午饭')
  const save = sheet.findAll('button').find((button) => button.text() === '保存修改')!.element
  save.click()
  await until(isClosed)
  save.click()
  // Whatever that press might have changed would be queued before this.
  await createTransaction({ type: 'EXPENSE', amount: 5, trans_date: '2027-01-05' })
  expect(listOutbox().map(({ action }) => action)).toEqual(['CREATE', 'UPDATE', 'CREATE'])
})
