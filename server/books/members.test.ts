import path from 'node:path'
import Sqlite from 'better-sqlite3'
import { expect, test } from 'vitest'
import { openDevice } from '../testing/device'
import { startHousehold, type Person } from '../testing/household'
import { invite, join } from '../testing/join-book'

const household = await startHousehold()

const LEFT = { status: 403, body: { detail: { code: 'BOOK_LEFT', message: '您已不在这个账本中' } } }

async function listMembers(person: Person, bookId: string) {
  const { body } = await person.get(`/api/books/${bookId}/members`)
  return body.map((member: any) => [member.member_alias, member.avatar_emoji, member.role, member.is_me])
}

test('a code brings someone into the book, once', async () => {
  const [ming, lin] = [await household.register(), await household.register()]
  const code = await invite(ming, { max_uses: 1 })
  const typed = ` ${code.toLowerCase()} `
  const joined = await join(lin, typed, { member_alias: ' 妈妈 ', avatar_emoji: '👵' })
  expect(joined).toMatchObject({ status: 200, body: { book_id: ming.bookId } })
  expect(await join(lin, typed, { member_alias: '别人' })).toMatchObject({ status: 200 })
  expect(await join(await household.register(), code)).toMatchObject({ status: 400 })
  expect(await listMembers(lin, ming.bookId)).toEqual([
    [`尾号${ming.phone.slice(-4)}`, '👤', 'owner', false],
    ['妈妈', '👵', 'editor', true],
  ])
  // Both began with one that was called the same.
  const books = (await lin.get('/api/books')).body.map(({ name }: { name: string }) => name)
  expect(books).toEqual(['我的账本', `尾号${ming.phone.slice(-4)}的账本`])
})

test.each([
  ['without its hyphen', (code: string) => code.replace('-', '').toLowerCase()],
  ['without its beginning', (code: string) => code.slice(4)],
  ['with as much of the message as fits', (_: string, message: string) => message.slice(0, 16)],
])('a code may be given %s', async (_, type) => {
  const [ming, lin] = [await household.register(), await household.register()]
  const invitation = { default_role: 'editor', is_settlement_participant: 1, max_uses: 1, expire_days: 7 }
  const { body } = await ming.post(`/api/books/${ming.bookId}/invitations`, invitation)
  expect(await join(lin, type(body.invite_code, body.share_text))).toMatchObject({ status: 200 })
})

test('whoever has left finds every road closed, until a new code lets them in again', async () => {
  const [ming, lin] = [await household.register(), await household.register()]
  const code = await invite(ming)
  await join(lin, code, { member_alias: '妈妈' })
  const device = await openDevice(lin, ming.bookId)
  const event = device.event('transaction', 'CREATE', device.record())

  const removed = await ming.delete(`/api/books/${ming.bookId}/members/${lin.user.id}`)
  expect(removed).toMatchObject({ status: 200, body: { message: '「妈妈」已移出账本' } })
  expect(await lin.get(`/api/books/${ming.bookId}/members`)).toMatchObject(LEFT)
  expect(await lin.get(`/api/sync/delta?book_id=${ming.bookId}`)).toMatchObject(LEFT)
  expect((await device.push(event)).codes).toEqual(['BOOK_LEFT'])
  expect(await listMembers(ming, ming.bookId)).toHaveLength(1)

  expect(await join(lin, code)).toMatchObject({ status: 403 })
  expect(await join(lin, await invite(ming))).toMatchObject({ status: 200 })
  expect((await device.push(event)).codes).toEqual([])
  expect(await listMembers(ming, ming.bookId)).toContainEqual(['妈妈', '👤', 'editor', false])
})

test('each record names whoever made it, as they are called now', async () => {
  const [ming, lin] = [await household.register(), await household.register()]
  await join(lin, await invite(ming), { member_alias: '妈妈', avatar_emoji: '👵' })
  const [hers, his] = [await openDevice(lin, ming.bookId), await openDevice(ming)]
  const row = hers.record({ creator_id: ming.user.id, creator_name: '爸爸', trans_date: '2026-05-02' })
  await hers.push(hers.event('transaction', 'CREATE', row))
  await his.push(
    his.event('transaction', 'UPDATE', { id: row.id, version: 1, notes: '面条', creator_name: '爸爸' }),
  )
  await lin.put(`/api/books/${ming.bookId}/members/${lin.user.id}`, {
    member_alias: '  ',
    avatar_emoji: '👩',
  })
  await ming.put(`/api/books/${ming.bookId}/members/${lin.user.id}`, { member_alias: '奶奶' })
  const since = await his.latestSeq()
  for (const nothing of [{}, { member_alias: '奶奶' }]) {
    await lin.put(`/api/books/${ming.bookId}/members/${lin.user.id}`, nothing)
  }
  expect(await his.pull(since)).toEqual([])
  await lin.delete(`/api/books/${ming.bookId}/members/${lin.user.id}`)

  const hers_now = { creator_id: lin.user.id, creator_name: '奶奶', creator_emoji: '👩' }
  const query = `book_id=${ming.bookId}`
  const rows = [
    (await his.pull()).filter(({ entity_type }) => entity_type === 'transaction').at(-1)!.payload,
    (await ming.get(`/api/sync/bootstrap?${query}`)).body.rows[0],
    (await ming.get(`/api/transactions/month?year_month=2026-05&${query}`)).body.days[0].items[0],
    (await ming.get(`/api/transactions/search?${query}`)).body.data.days[0].items[0],
    (await ming.post(`/api/sync/recovery-snapshot?${query}`, { transaction_ids: [row.id] })).body.data
      .transactions[0],
  ]
  for (const given of rows) expect(given).toMatchObject({ ...hers_now, id: row.id, notes: '面条' })
  expect((await ming.get('/api/books')).body[0].creators).toContainEqual(hers_now)
})

test('whoever guesses at codes has to wait longer each time', async () => {
  const lin = await household.register()
  const codes = Array.from({ length: 7 }, (_, index) => `FAM-AAAAA${index}`)
  const replies = await Promise.all(codes.map((code) => join(lin, code)))
  expect(replies.map(({ status }) => status)).toEqual([400, 400, 400, 400, 400, 429, 429])
})

test('admins keep to those below them, and the owner stays', async () => {
  const [ming, lin, wen] = [
    await household.register(),
    await household.register(),
    await household.register(),
  ]
  const code = await invite(ming)
  for (const person of [lin, wen]) await join(person, code)
  const remove = (by: Person, person: Person) =>
    by.delete(`/api/books/${ming.bookId}/members/${person.user.id}`).then(({ status }) => status)
  const file = new Sqlite(path.join(household.dataFolder, 'ledger.db'))
  file.prepare(`UPDATE members SET role = 'admin' WHERE role = 'editor' AND book_id = ?`).run(ming.bookId)
  file.close()

  expect([await remove(lin, wen), await remove(lin, ming), await remove(ming, ming)]).toEqual([403, 403, 403])
  for (const default_role of ['admin', 'owner']) {
    expect(await invite(lin, { default_role } as object)).toBeUndefined()
  }
  expect([await remove(lin, lin), await remove(ming, wen)]).toEqual([200, 200])
  expect([await remove(ming, wen), await remove(ming, ming)]).toEqual([200, 403])
})
