import { expect, test } from 'vitest'
import { openDevice } from '../testing/device'
import { startHousehold, type Person } from '../testing/household'

const household = await startHousehold()

const INVITATION = { default_role: 'editor', is_settlement_participant: 1, max_uses: 10, expire_days: 7 }
const LEFT = { status: 403, body: { detail: { code: 'BOOK_LEFT', message: '你已不在这个账本中' } } }

async function invite(owner: Person, more = {}) {
  const path = `/api/books/${owner.bookId}/invitations`
  return (await owner.post(path, { ...INVITATION, ...more })).body.invite_code as string
}

const join = (person: Person, invite_code: string, more = {}) =>
  person.post('/api/books/join', { invite_code, ...more })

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
