/*
 * Mounts the category settings on an emptied device with prepared answers, and drives them by the
 * words on their buttons. Signing in and loading three categories comes before each test, while
 * the tests mount the page themselves because one of them passes a `sub`. The helpers and the
 * cleanup reach the page through the shared `page`, so it has to be set before they are used.
 * Results are read from the page, the cached categories, the outbox, the toast and the global
 * dialog.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { getCachedCategories, refreshEntryMetadata } from '@/link/metadata/entry-metadata'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { listOutbox } from '@/storage/outbox'
import { cancelDialog, confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { toast } from '@/ui/dialogs/toast'
import CategorySettingsModal from './CategorySettingsModal.vue'

const FOOD = { id: 'food', name: '餐饮', type: 'EXPENSE', icon_key: 'food', sort_order: 1, is_preset: 1 }
const PARTY = { id: 'party', name: '蓉城党费', type: 'EXPENSE', icon_key: 'old', sort_order: 2, is_preset: 1 }
const PAY = { id: 'pay', name: '工资', type: 'INCOME', icon_key: 'salary', sort_order: 1, is_preset: 1 }

let page: ReturnType<typeof open>
const open = (sub?: string) => mount(CategorySettingsModal, { props: { sub }, attachTo: document.body })
/**
 * Text or title must match exactly, and `place` counts only the buttons of that name:
 * `press('编辑名称', 1)` edits the second row. Without a match the click throws.
 */
const press = (name: string, place = 0) =>
  page
    .findAll('button')
    .filter((button) => [button.text(), button.attributes('title')].includes(name))
    .at(place)!
    .trigger('click')
const told = (text: string) => until(() => toast.message.includes(text))

beforeEach(async () => {
  emptyDevice()
  answerRequests({ 'GET /api/categories': [FOOD, PARTY, PAY] })
  await signInHere()
  await refreshEntryMetadata('categories')
})
afterEach(() => {
  // The dialog lives outside the page, so unmounting alone would leave it open for the next test.
  cancelDialog()
  page.unmount()
})

test('a new category takes the side that is shown, and the name of its icon when it has none', async () => {
  page = open()
  await press('收入')
  await press('添加类别')
  expect(page.text()).toContain('添加收入类别')
  await press('营养早餐')
  // Two icons in a row with no name typed: the name stays that of the first, the icon becomes the
  // second.
  await press('时令水果')
  await page.find('form').trigger('submit')
  await told('类别「营养早餐」已保存到本机')
  expect(getCachedCategories('INCOME')).toMatchObject([PAY, { name: '营养早餐', icon_key: 'fruit' }])
  expect(page.find('form').exists()).toBe(false)
})

test('an icon that nobody can choose any more stays until another one is chosen', async () => {
  page = open()
  expect(page.findAll('li').map((row) => row.text().includes('自定义'))).toEqual([false, true])
  await press('编辑名称', 1)
  await page.find('input').setValue(' 党费 ')
  await page.find('form').trigger('submit')
  await told('类别「党费」')
  expect(getCachedCategories('EXPENSE')[1]).toMatchObject({ id: 'party', name: '党费', icon_key: 'old' })
})

test('an order holds at once, and the standard categories wait until it is sent', async () => {
  page = open()
  // Moves the first row down, so `food, party` becomes `party, food`.
  await press('下移')
  await until(() => getCachedCategories('EXPENSE')[0]!.id === 'party')
  await flushPromises()
  await press('重置')
  confirmDialog()
  await until(() => globalDialog.title === '重置失败')
  expect(globalDialog.message).toContain('相关资料或账目尚未同步确认')
})

test('a deletion is asked about first, and a link begins with a new category', async () => {
  page = open('add')
  expect(page.text()).toContain('添加支出类别')
  await press('删除类别')
  // Declining must leave nothing to send, which the empty outbox shows.
  cancelDialog()
  await flushPromises()
  expect(listOutbox()).toEqual([])
  await press('删除类别')
  confirmDialog()
  await told('分类删除已保存到本机')
  expect(getCachedCategories('EXPENSE')).toMatchObject([{ id: 'party' }])
})
