import { expect, test } from 'vitest'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const person = await household.register()

const to = (account_id: string) => ({ transfer: { id: crypto.randomUUID(), account_id } })

async function openBook() {
  const { body: book } = await person.post('/api/books', { name: '旅行' })
  const device = await openDevice(person, book.id)
  const { body: categories } = await person.get(`/api/categories?book_id=${book.id}`)
  const idOf = (name: string): string => categories.find((row: any) => row.name === name).id
  const migrate = (body: object) => person.post(`/api/transactions/batch-migrate?book_id=${book.id}`, body)
  const send = (...records: object[]) =>
    device.push(...records.map((row) => device.event('transaction', 'CREATE', row)))
  return { ...device, idOf, migrate, send }
}

test('the records of a category go over to another, from a day on or all of them, once', async () => {
  const { record, send, pull, idOf, migrate } = await openBook()
  const [source_category_id, target_category_id] = [idOf('餐饮'), idOf('水果')]
  const food = (trans_date: string) =>
    record({ trans_date, category_id: source_category_id, category_name: '餐饮' })
  const [old, fresh] = [food('2026-04-30'), food('2026-05-01')]
  await send(old, fresh, record({ category_id: idOf('交通') }), { ...food('2026-05-01'), is_initial: 1 })

  const move = { source_category_id, target_category_id }
  const since = (await pull()).at(-1)!.seq
  expect((await migrate({ ...move, start_date: '2026-05-01' })).body.message).toBe('已平移 1 笔流水')
  expect((await migrate(move)).body.message).toBe('已平移 1 笔流水')
  expect((await migrate(move)).body.message).toBe('没有需要平移的流水')
  const changes = await pull(since)
  expect(changes.map(({ entity_id }) => entity_id)).toEqual([fresh.id, old.id])
  const { payload } = changes[0]!
  expect(payload).toMatchObject({ category_id: target_category_id, category_name: '水果', version: 2 })
})

test('an account gives its records to another, but keeps the transfers between the two', async () => {
  const { accounts, record, transfer, send, pull, migrate, balances } = await openBook()
  const [old, fresh, cash] = accounts.map(({ id }) => id) as [string, string, string]
  const [between, elsewhere] = [transfer(to(fresh)), transfer(to(cash))]
  expect((await send(record(), between, elsewhere)).codes).toEqual([])
  expect(await balances()).toEqual([-37.5, 12.5, 12.5])

  const since = (await pull()).at(-1)!.seq
  const { body } = await migrate({ source_account_id: old, target_account_id: fresh })
  expect(body.message).toBe('已平移 2 笔流水；这两个账户之间的 1 笔转账保持不变')
  expect(await balances()).toEqual([-12.5, -12.5, 12.5])
  const versions = new Map((await pull(since)).map(({ entity_id, payload }) => [entity_id, payload.version]))
  expect([elsewhere.id, elsewhere.transfer!.id].map((id) => versions.get(id))).toEqual([2, 2])
  expect(versions.has(between.id)).toBe(false)
})

test('nothing goes over to another book, to the other side or nowhere', async () => {
  const { accounts, migrate, idOf, latestSeq } = await openBook()
  const other = await openBook()
  const before = await latestSeq()
  const food = idOf('餐饮')
  for (const body of [
    { source_category_id: food, target_category_id: idOf('工资') },
    { source_category_id: food, target_category_id: food },
    { source_category_id: food, target_category_id: other.idOf('水果') },
    { source_category_id: other.idOf('水果'), target_category_id: food },
    { source_account_id: accounts[0]!.id, target_account_id: other.accounts[1]!.id },
    { source_category_id: food, target_category_id: idOf('水果'), start_date: '2026-5-1' },
  ]) {
    expect(await migrate(body)).toMatchObject({
      status: 422,
      body: { detail: expect.stringMatching(/[一-龥]/) },
    })
  }
  expect(await latestSeq()).toBe(before)
})
