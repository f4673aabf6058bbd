import { expect, test } from 'vitest'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const lin = await household.register()

test('quick tags are added and removed as often as one likes', async () => {
  const path = (request: string) => `/api/categories/tags/${request}?book_id=${lin.bookId}`
  const add = (category_name: string, tag: string) => lin.post(path('add'), { category_name, tag })
  const remove = (tag: string) =>
    lin.delete(`${path('remove')}&category_name=${encodeURIComponent('餐饮')}&tag=${tag}`)
  const all = async () => (await lin.get(path('all'))).body

  for (const tag of ['面馆', '外卖', '面馆']) expect((await add('餐饮', tag)).status).toBe(200)
  await add('交通', '打车')
  await add('__proto__', '怪')
  for (const tag of ['外卖', '外卖']) expect((await remove(encodeURIComponent(tag))).status).toBe(200)
  expect(Object.entries(await all()).sort()).toEqual([
    ['__proto__', ['怪']],
    ['交通', ['打车']],
    ['餐饮', ['面馆']],
  ])
  expect((await add('餐饮', ' ')).status).toBe(422)

  await lin.post(path('reset-default'))
  expect(await all()).toEqual({})
})
