/*
 * Tests the page of quick templates from storage to booking, and the form's rules for a new or
 * edited template. The page tests run `useTemplates` in an effect scope on an emptied, signed-in
 * device, and read the result from `localStorage`, the ledger's rows, the toast or the dialog. The
 * form tests call plain functions with a small set of categories and accounts.
 */
import { flushPromises } from '@vue/test-utils'
import { effectScope, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { answerRequests, emptyDevice, signInHere } from '@/link/test-household'
import type { QuickTemplate } from '@/link/templates/quick-templates'
import { listBookRows } from '@/storage/views'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { toast } from '@/ui/dialogs/toast'
import { changeType, findProblem, newTemplate } from './template-form'
import { useTemplates } from './use-templates'

const KEY = 'cq_quick_templates'

let page: EffectScope

function open() {
  page = effectScope()
  return page.run(() => useTemplates())!
}

beforeEach(async () => {
  emptyDevice()
  answerRequests({})
  await signInHere()
})
afterEach(() => {
  cancelDialog()
  // The form tests open no page, so there may be none to stop.
  page?.stop()
})

// Text that cannot be read as a list counts as nothing stored and gives way to the four examples.
// An empty list is a choice of the person and stays empty.
test.each([
  ['nothing', null, 4],
  ['a damaged text', '[{"id":', 4],
  ['no list', '{}', 4],
  ['an emptied list', '[]', 0],
])('where %s was stored, the page begins with so many templates', (_what, stored, count) => {
  if (stored) localStorage.setItem(KEY, stored)
  expect(open().templates.value).toHaveLength(count)
  // The link of the widget finds the same.
  expect(JSON.parse(localStorage.getItem(KEY)!)).toHaveLength(count)
})

test('a double tap books once, the next tap books again, and a refusal says why', async () => {
  // The currency is kept per user and book, and it decides both the toast's text and how many
  // decimals are allowed.
  localStorage.setItem('cq_book_currency:u:user-1:b:book-1', 'USD')
  const { templates, record } = open()
  const [breakfast, coffee] = templates.value as [QuickTemplate, QuickTemplate]
  // Taps are told apart by the template's id. The second tap on coffee meets the first one still
  // running and gives false, while breakfast goes through beside it.
  const taps = [record(coffee), record(coffee), record(breakfast)]
  expect(await Promise.all(taps)).toEqual([true, false, true])
  expect(listBookRows().map(({ amount }) => amount)).toEqual(expect.arrayContaining([18, 15]))
  expect(listBookRows()).toHaveLength(2)

  // Without a remark, the entry's notes are made of the template's name and the source.
  await record({ ...coffee, remark: '' })
  expect(toast.message).toBe('已通过【瑞幸生椰拿铁】极速入账 USD 18.00！')
  expect(listBookRows().map(({ notes }) => notes)).toContain('瑞幸生椰拿铁 (模板记账)')

  // USD has two decimals, so 12.345 is refused in the dialog, and the ledger stays at three rows.
  await record({ ...coffee, amount: 12.345 })
  expect(globalDialog).toMatchObject({ title: '入账提示', message: expect.stringContaining('2 位小数') })
  expect(listBookRows()).toHaveLength(3)
})

test('a new template comes first, and an edited one keeps its place', async () => {
  const { templates, save } = open()
  // Lets the storing of the examples, which begins on opening, finish before the first save.
  await flushPromises()
  const tea = { ...templates.value[0]!, id: 'tea', name: '下午茶' }
  await save(tea)
  // With the tea in front, index 2 is the coffee. Its id is known, so it is replaced there and not
  // moved to the front.
  await save({ ...templates.value[2]!, name: '美式' })
  expect(templates.value.map(({ name }) => name).slice(0, 3)).toEqual(['下午茶', '早餐豆浆包子', '美式'])
})

const CHOICES = {
  categories: [
    { id: 'wages', name: '工资', type: 'INCOME' as const },
    { id: 'food', name: '餐饮', type: 'EXPENSE' as const },
    { id: 'fare', name: '交通', type: 'EXPENSE' as const },
  ],
  accounts: [
    { id: 'loan', name: '借给老王', type: 'LEND' },
    { id: 'wallet', name: '钱包' },
  ],
}

// The income category and the lent money come first in the lists, yet both are passed over for a
// new template.
test('a template begins as an expense from an everyday account, and its category follows its type', () => {
  const template = newTemplate(CHOICES)
  expect(template).toMatchObject({ type: 'EXPENSE', category: '餐饮', account: '钱包' })
  template.category = '交通'
  changeType(template, 'EXPENSE', CHOICES.categories)
  // The category is one of the expenses already, so it stays, though 餐饮 comes before it.
  expect(template.category).toBe('交通')
  changeType(template, 'INCOME', CHOICES.categories)
  expect(template.category).toBe('工资')
})

// The empty text stands for a cleared number field: it is not greater than 0 and gets the same
// sentence as 0. 12.345 passes that check and fails on the conversion to minor units.
test.each([
  [{ name: '  ' }, '请输入模板名称'],
  [{ amount: 0 }, '请输入大于 0 的有效金额'],
  [{ amount: '' as unknown as number }, '请输入大于 0 的有效金额'],
  [{ amount: 12.345 }, '金额最多支持 2 位小数'],
  [{}, undefined],
])('a template with %j is told: %s', (part, problem) => {
  expect(findProblem({ ...newTemplate(CHOICES), name: '早餐', ...part }, 'CNY')).toBe(problem)
})
