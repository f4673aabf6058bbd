import { randomUUID } from 'node:crypto'
import { expect, test, vi } from 'vitest'
import { openConsole } from '../testing/console'
import { openDevice } from '../testing/device'
import { startHousehold, type Person } from '../testing/household'
import { invite, join } from '../testing/join-book'

const written = vi.spyOn(process.stdout, 'write').mockReturnValue(true)

const household = await startHousehold()
const operator = await openConsole(household)
await operator.unlock()

const ALL = { can_add: 1, can_edit: 1, can_delete: 1, can_export: 1 }

const membersOf = ({ bookId }: Person) => `/api/admin/books/${bookId}/members`
const assign = (owner: Person, member: Person, given: object = {}) =>
  operator.post(membersOf(owner), { user_id: member.user.id, role: 'editor', ...ALL, ...given })
const remove = (owner: Person, member: Person) =>
  household.call('DELETE', `${membersOf(owner)}/${member.user.id}`, {}, operator.headers)
const bookOf = async (owner: Person, member: Person) =>
  (await member.get('/api/books')).body.find(({ id }: { id: string }) => id === owner.bookId)

test('the console brings somebody into a book, and changes what they may do there', async () => {
  const [ming, lin] = [await household.register(), await household.register()]
  expect((await assign(ming, lin, { can_delete: 0 })).status).toBe(200)
  expect(written).toHaveBeenLastCalledWith(expect.stringContaining(`${ming.phone} 的账本「我的账本」`))
  expect(await bookOf(ming, lin)).toMatchObject({ role: 'editor', rights: { add: true, delete: false } })
  const device = await openDevice(lin, ming.bookId)
  const { latest_seq } = (await ming.get(`/api/sync/delta?book_id=${ming.bookId}`)).body.data

  expect((await assign(ming, lin, { role: 'viewer' })).status).toBe(200)
  expect(await bookOf(ming, lin)).toMatchObject({ role: 'viewer', rights: { add: false, export: true } })
  const { changes } = (await ming.get(`/api/sync/delta?book_id=${ming.bookId}&since_seq=${latest_seq}`)).body
    .data
  expect(changes).toMatchObject([{ entity_type: 'member', entity_id: lin.user.id }])
  expect((await device.push(device.event('transaction', 'CREATE', device.record()))).codes).toEqual([
    'FORBIDDEN',
  ])
  // All boxes are ticked, and the role allows none of them but the last.
  expect((await operator.get(membersOf(ming))).body.data).toEqual([
    {
      id: lin.user.id,
      username: lin.phone,
      nickname: '',
      role: 'viewer',
      can_add: 0,
      can_edit: 0,
      can_delete: 0,
      can_export: 1,
    },
  ])

  expect((await remove(ming, lin)).status).toBe(200)
  expect((await lin.get(`/api/sync/delta?book_id=${ming.bookId}`)).body.detail.code).toBe('BOOK_LEFT')
  expect((await operator.get(membersOf(ming))).body.data).toEqual([])
})

test('the invitations of somebody who manages a book no longer let nobody in', async () => {
  const [ming, lin, friend] = [
    await household.register(),
    await household.register(),
    await household.register(),
  ]
  await assign(ming, lin, { role: 'admin' })
  const code = await invite({ ...lin, bookId: ming.bookId })
  await assign(ming, lin, { role: 'viewer' })
  expect((await join(friend, code)).status).toBe(400)
  await assign(ming, lin, { role: 'admin' })
  expect((await join(friend, code)).status).toBe(200)
})

test('nobody changes the owner of a book, and what there is not can not be found', async () => {
  const [ming, lin] = [await household.register(), await household.register()]
  const nobody = { ...lin, bookId: 'gone', user: { id: 'gone' } } as Person
  const replies = [
    assign(ming, ming, { role: 'viewer' }),
    remove(ming, ming),
    assign(nobody, lin),
    assign(ming, nobody),
    remove(ming, lin),
    assign(ming, lin, { role: 'owner' }),
  ]
  const statuses = (await Promise.all(replies)).map(({ status }) => status)
  expect(statuses).toEqual([409, 403, 404, 404, 404, 422])
  expect(await bookOf(ming, ming)).toMatchObject({ role: 'owner', rights: { clear: true } })
})

test.each([
  ['from the console', remove],
  [
    'by the family',
    (owner: Person, child: Person) => owner.delete(`/api/books/${owner.bookId}/members/${child.user.id}`),
  ],
  [
    'by themselves',
    (owner: Person, child: Person) => child.delete(`/api/books/${owner.bookId}/members/${child.user.id}`),
  ],
])(
  'whoever is taken out of their only book %s gets an empty one, with what they have invested',
  async (_, leave) => {
    const ming = await household.register()
    const account = {
      parent_user_id: ming.user.id,
      username: `child-${randomUUID()}`.slice(0, 32),
      password: 'right horse',
    }
    await operator.post('/api/admin/sub-accounts', { ...account, nickname: '' })
    const child = await household.signIn(account.username, account.password)
    const { vault_token } = (await child.post('/api/v1/portfolio/vault/set-pin', { pin: '1234' })).body
    const vault = { 'x-vault-token': vault_token }
    const fund = { symbol: '501206', name: '创新未来', asset_class: 'FUND', holding_units: 10, cost_price: 3 }
    await child.post(`/api/v1/portfolio/holdings?book_id=${ming.bookId}`, fund, vault)

    expect((await leave(ming, child)).status).toBe(200)
    const [book, ...others] = (await child.get('/api/books')).body
    expect([book, others]).toMatchObject([{ name: '我的账本', is_default: 1, rights: { clear: true } }, []])
    const { body } = await child.get(`/api/v1/portfolio/summary?book_id=${book.id}`, vault)
    expect(body).toMatchObject({ holdings_count: 1 })
  },
)

test('operators find a book by its name or its owner, and by a phone number only if they may see it', async () => {
  const home = await startHousehold()
  const mother = await home.register()
  await mother.post('/api/books', { name: 'Garden', currency: 'CNY' })
  const lin = await openConsole(home)
  const find = async (keyword: string) => {
    const { body } = await lin.get(`/api/admin/books?keyword=${keyword}`)
    return body.data.map(({ name }: { name: string }) => name)
  }
  const first = `尾号${mother.phone.slice(-4)}的账本`

  expect(await find('')).toEqual([first, 'Garden', 'lin的账本'])
  expect(await find('gard')).toEqual(['Garden'])
  expect(await find(mother.phone)).toEqual([])
  await lin.unlock()
  expect(await find(mother.phone)).toEqual([first, 'Garden'])
  expect((await lin.get('/api/admin/books?limit=1')).body.data).toEqual([
    expect.objectContaining({ owner_username: mother.phone, tx_count: 0, is_collab: false, member_count: 1 }),
  ])
})

test('operators read as many records of a book and of a person as its owner does', async () => {
  const home = await startHousehold()
  const mother = await home.register()
  const { event, push, record, transfer } = await openDevice(mother)
  await push(event('transaction', 'CREATE', record()), event('transaction', 'CREATE', transfer()))
  const lin = await openConsole(home)

  const { body: books } = await mother.get('/api/books')
  const { body: shown } = await lin.get('/api/admin/books')
  const { body: people } = await lin.get('/api/admin/users/search')
  expect([books[0].transaction_count, shown.data[0].tx_count, people.data.items[0].tx_count]).toEqual([
    2, 2, 2,
  ])
})
