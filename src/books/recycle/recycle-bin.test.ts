import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '@/link/test-household'
import { defineLazyPage } from '@/shell/lazy-screen'
import { setActiveBook } from '@/storage/active-book'
import { confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import DataRecoveryModal from './DataRecoveryModal.vue'

vi.mock('@/link/sync/pull-changes', () => ({ pullDeltaChanges: vi.fn(async () => ({})) }))

const LIST = 'GET /api/transactions/deleted'
const LUNCH = {
  type: 'EXPENSE',
  amount: 12.5,
  currency: 'CNY',
  trans_date: '2026-05-01',
  category_name: '餐饮',
}

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  globalDialog.visible = false
})

enableAutoUnmount(afterEach)

const openBin = () => mount(DataRecoveryModal)

test('a bin that could not be read does not look empty', async () => {
  answerRequests({ [LIST]: refusal(503) })
  const bin = openBin()
  await until(() => bin.text().includes('还没有读到'))
  expect(bin.text()).not.toContain('完好无损')
  answerRequests({ [LIST]: { data: [] } })
  await bin.get('.ground-button').trigger('click')
  await until(() => bin.text().includes('完好无损'))
  expect(bin.text()).not.toContain('一键全量恢复')
})

test('each record is restored by itself, once, and stays listed when that fails', async () => {
  const lunch = later<object>()
  const sent = answerRequests({
    [LIST]: { data: ['lunch', 'tea'].map((id) => ({ ...LUNCH, id })) },
    'POST /api/transactions/restore/lunch': () => lunch.promise,
    'POST /api/transactions/restore/tea': refusal(403, { detail: '没有在这个账本删除和恢复内容的权限' }),
  })
  const bin = openBin()
  await until(() => bin.findAll('li').length === 2)
  const [first, second] = bin.findAll('li button')
  await first!.trigger('click')
  await first!.trigger('click')
  expect(first!.text()).toBe('恢复中...')

  await second!.trigger('click')
  await until(() => globalDialog.visible)
  expect(globalDialog.message).toBe('没有在这个账本删除和恢复内容的权限')

  lunch.settle({})
  await until(() => bin.findAll('li').length === 1)
  expect(sent.filter(({ path }) => path.endsWith('lunch'))).toHaveLength(1)
})

test('whoever agrees to bring everything back means the book that was asked about', async () => {
  const sent = answerRequests({ [LIST]: { data: [{ ...LUNCH, id: 'lunch' }] } })
  const page = defineLazyPage(() => import('./DataRecoveryModal.vue'))
  const bin = mount(page, { props: { modelValue: true } as object })
  await until(() => bin.text().includes('一键全量恢复'))
  await bin
    .findAll('button')
    .find((button) => button.text() === '一键全量恢复')!
    .trigger('click')
  setActiveBook('book-2')
  confirmDialog()
  await until(() => sent.some(({ query }) => query.book_id === 'book-2'))
  expect(sent.filter(({ method }) => method === 'POST')).toEqual([])
})
