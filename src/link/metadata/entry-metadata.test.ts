import { beforeEach, describe, expect, test } from 'vitest'
import { nextTurn } from '@/base/slices'
import { setActiveBook } from '@/storage/active-book'
import { listOutbox } from '@/storage/outbox'
import {
  createAccount,
  createCategory,
  deleteCategory,
  reorderCategories,
  resetCategoriesToMaster,
  updateAccount,
  updateCategory,
} from './edit-entry-metadata'
import {
  fetchAccounts,
  fetchCategories,
  getCachedAccounts,
  getCachedCategories,
  refreshEntryMetadata,
} from './entry-metadata'
import { slowLine } from '../sync/test-sync-server'
import { answerRequests, emptyDevice, later, signInHere } from '../test-household'

const FOOD = { id: 'c1', name: '餐饮', type: 'EXPENSE', icon_key: 'food', sort_order: 7 }
const PAY = { id: 'c2', name: '工资', type: 'INCOME', icon_key: 'salary', sort_order: 1 }
const names = () => getCachedCategories().map(({ name }) => name)

const listWithSeq = (rows: object[], seq: string) =>
  new Response(JSON.stringify(rows), { headers: { 'X-CoinQuill-Metadata-Seq': seq } })

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

test('the first look waits for the categories, later ones do not', async () => {
  answerRequests({ 'GET /api/categories': [FOOD, PAY] })
  expect(await fetchCategories('EXPENSE')).toMatchObject([FOOD])
  answerRequests({ 'GET /api/categories': () => new Promise(() => {}) })
  expect(await fetchCategories()).toMatchObject([PAY, FOOD])
  expect(await fetchAccounts()).toEqual([])
})

test('a new phone gets its categories also on a slow line', async () => {
  answerRequests({ 'GET /api/categories': [FOOD, PAY] })
  slowLine(8)
  expect(await fetchCategories('EXPENSE')).toMatchObject([FOOD])
})

test('what was made here is not taken for the whole list', async () => {
  const [categories, accounts] = [later<object[]>(), later<object[]>()]
  answerRequests({
    'GET /api/categories': () => categories.promise,
    'GET /api/accounts': () => accounts.promise,
  })
  await createCategory({ name: '宠物', type: 'EXPENSE' })
  await createAccount({ name: '零钱罐' })
  const fetched = Promise.all([fetchCategories('EXPENSE'), fetchAccounts()])
  categories.settle([FOOD])
  accounts.settle([{ id: 'a', name: '现金' }])
  expect((await fetched).map((rows) => rows.map(({ name }) => name).sort())).toEqual([
    ['宠物', '餐饮'],
    ['现金', '零钱罐'],
  ])
})

test('whoever hears that the server has put back the standard categories finds them here', async () => {
  const old = later<object[]>()
  const lists = [old.promise, [PAY]]
  answerRequests({
    'GET /api/categories': () => lists.shift(),
    'POST /api/categories/reset-to-master': { message: '已恢复' },
  })
  const former = fetchCategories()
  await nextTurn()
  expect(await resetCategoriesToMaster()).toEqual({ message: '已恢复' })
  expect(names()).toEqual(['工资'])
  old.settle([FOOD])
  await former
  expect(names()).toEqual(['工资'])
})

describe('a list is not taken in', () => {
  test.each([
    ['when it is of another book', [{ ...FOOD, book_id: 'book-2' }]],
    ['when its sequence is no number', listWithSeq([FOOD], '-1')],
    ['when it is no list', { detail: '?' }],
  ])('%s', async (_, reply) => {
    answerRequests({ 'GET /api/categories': reply })
    await refreshEntryMetadata('categories')
    expect(names()).toEqual([])
  })

  test('when the book was changed meanwhile', async () => {
    const reply = later<object[]>()
    answerRequests({ 'GET /api/categories': () => reply.promise })
    const refreshed = refreshEntryMetadata('categories')
    setActiveBook('book-2')
    reply.settle([FOOD])
    await refreshed
    expect(names()).toEqual([])
  })

  test('when a category was made here meanwhile', async () => {
    answerRequests({ 'GET /api/categories': [FOOD] })
    await refreshEntryMetadata('categories')
    const reply = later<object[]>()
    answerRequests({ 'GET /api/categories': () => reply.promise })
    const refreshed = refreshEntryMetadata('categories')
    await createCategory({ name: '宠物', type: 'EXPENSE' })
    reply.settle([])
    await refreshed
    expect(names()).toEqual(['餐饮', '宠物'])
  })
})

test('a list older than the one held here changes nothing', async () => {
  answerRequests({ 'GET /api/accounts': listWithSeq([{ id: 'a', name: '新' }], '9') })
  await refreshEntryMetadata('accounts')
  answerRequests({ 'GET /api/accounts': listWithSeq([{ id: 'a', name: '旧' }], '8') })
  await refreshEntryMetadata('accounts')
  expect(getCachedAccounts()).toMatchObject([{ name: '新' }])
})

test('a copy from an older install shows until the ledger has a list, but no preset of it', () => {
  localStorage.setItem(
    'cq_cached_categories_ALL:u:user-1:b:book-1',
    JSON.stringify([FOOD, { ...FOOD, id: 'm-exp-1' }, { ...FOOD, id: 'c3', book_id: 'book-2' }]),
  )
  expect(getCachedCategories()).toMatchObject([FOOD])
})

describe('changes made here', () => {
  beforeEach(async () => {
    answerRequests({ 'GET /api/categories': [FOOD, PAY], 'GET /api/accounts': [{ id: 'a', name: '现金' }] })
    await refreshEntryMetadata('categories')
    await refreshEntryMetadata('accounts')
  })

  test('show at once and wait for the server', async () => {
    const pets = await createCategory({ name: '宠物', type: 'EXPENSE', icon_key: undefined })
    expect(pets).toMatchObject({ name: '宠物', sort_order: 8, sync_status: 'pending' })
    await updateCategory('c1', { name: '吃喝' })
    await reorderCategories([
      { id: 'c1', sort_order: 9 },
      { id: pets.id, sort_order: 3 },
    ])
    await deleteCategory('c2')
    expect(names()).toEqual(['宠物', '吃喝'])
    expect(listOutbox()).toMatchObject([
      { action: 'CREATE' },
      { action: 'UPDATE', payload: { base: { name: '餐饮' } } },
      { action: 'UPDATE' },
      { action: 'DELETE', payload: { base: { name: '工资', icon_key: 'salary', sort_order: 1 } } },
    ])
  })

  test('two accounts never share a name', async () => {
    const card = await createAccount({ name: '银行卡' })
    await expect(createAccount({ name: '现金' })).rejects.toThrow('同名账户已存在')
    await expect(updateAccount(card.id, { name: '现金' })).rejects.toThrow('同名账户已存在')
    expect(await updateAccount(card.id, { name: '银行卡', sub_title: '工资卡' })).toMatchObject({
      sub_title: '工资卡',
    })
  })

  test('an order of nothing, or of too much, is refused', async () => {
    const many = Array.from({ length: 501 }, (_, order) => ({ id: 'c1', sort_order: order }))
    for (const orders of [[], many]) {
      await expect(reorderCategories(orders)).rejects.toThrow('请选择需要排序的资料，单次最多 500 项')
    }
    expect(listOutbox()).toEqual([])
  })
})
