import { expect, test } from 'vitest'
import type { CategoryRow } from '@/ledger/types'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()

test('the standard categories come back, and what has records or a budget keeps them', async () => {
  const device = await openDevice(await household.register())
  const { person, bookId, event, push, pull } = device
  const categories = async (): Promise<CategoryRow[]> =>
    (await person.get(`/api/categories?book_id=${bookId}`)).body
  const reset = async () => {
    const since = await device.latestSeq()
    const { body } = await person.post(`/api/categories/reset-to-master?book_id=${bookId}`)
    return { message: body.message, changes: await pull(since) }
  }

  const before = await categories()
  const idOf = (name: string) => before.find((category) => category.name === name)!.id
  const income = before.filter(({ type }) => type === 'INCOME')
  const edit = (action: 'CREATE' | 'UPDATE', id: string, data: object, base?: object) =>
    event('category', action, { id, data, base })
  const { codes } = await push(
    edit('UPDATE', idOf('餐饮'), { icon_key: 'hotpot', sort_order: 40 }, { icon_key: 'food', sort_order: 1 }),
    edit('UPDATE', idOf('购物'), { name: '买买买' }, { name: '购物' }),
    edit('CREATE', 'camping', { name: '露营', type: 'EXPENSE', sort_order: 1 }),
    edit('CREATE', 'second', { name: '交通', type: 'EXPENSE' }),
  )
  expect(codes).toEqual([])
  for (const category_id of ['camping', 'second']) {
    const budget = { period_type: 'YEAR', year: 2026, category_id, amount: '500' }
    expect((await person.post(`/api/budgets/set?book_id=${bookId}`, budget)).status).toBe(200)
  }

  expect((await reset()).message).toBe(
    '支出类别已重置为 24 项：沿用 23 项，新增 1 项，移除 11 项。另有 1 项因有预算而保留。',
  )
  const after = await categories()
  const expenses = after.filter(({ type }) => type === 'EXPENSE')
  expect(after.filter(({ type }) => type === 'INCOME')).toEqual(income)
  expect(expenses.map(({ name }) => name).join(' ')).toBe(
    '餐饮 购物 日用 交通 蔬菜 水果 零食 运动 娱乐 通讯 服饰 美容 住房 居家 孩子 长辈 社交 旅行 烟酒 数码 汽车 医疗 书籍 学习 露营',
  )
  expect(expenses[0]).toEqual(before.find(({ name }) => name === '餐饮'))
  expect(expenses[3]).toMatchObject({ id: 'second', icon_key: 'transport' })

  // Whoever asks again, perhaps after a lost reply, changes nothing.
  expect(await reset()).toMatchObject({ changes: [], message: expect.stringContaining('沿用 24 项') })
})
