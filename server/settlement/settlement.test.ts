import { expect, test } from 'vitest'
import type { TransactionPayload } from '@/ledger/types'
import type { SettlementReport, SettleRequest } from '@/protocol/settlement'
import { openDevice } from '../testing/device'
import { startHousehold, type Person } from '../testing/household'
import { invite, join } from '../testing/join-book'

const household = await startHousehold()

/** A book of so many people, and what can be done in it about May 2026. */
async function openFamilyBook(size: number, currency = 'CNY') {
  const owner = await household.register()
  const { body: book } = await owner.post('/api/books', { name: '小家', currency })
  const path = `/api/books/${book.id}`
  const code = await invite({ ...owner, bookId: book.id }, { max_uses: size })
  const people = [owner]
  while (people.length < size) {
    const guest = await household.register()
    await join(guest, code)
    people.push(guest)
  }
  const devices = await Promise.all(people.map((person) => openDevice(person, book.id, currency)))

  /** Gives the ids of the records. */
  async function spend(person: number, ...amounts: number[]): Promise<string[]> {
    const { event, record, push } = devices[person]!
    const records = amounts.map((amount_minor) => record({ amount_minor }))
    await push(...records.map((entry) => event('transaction', 'CREATE', entry)))
    return records.map(({ id }) => id)
  }

  async function report(month = '2026-05'): Promise<SettlementReport> {
    return (await owner.get(`${path}/settlement?month=${month}`)).body
  }

  /** Balances in the order in which the people came. */
  const balances = async () => (await report()).members.map(({ net_balance }) => net_balance)

  /** Pays the first open transfer, as the person's phone would. */
  async function settle(person: Person, more: Partial<SettleRequest> = {}) {
    const [open] = (await report()).settlement_transfers
    const { from_user_id, to_user_id, amount } = open!
    const payment = { month: '2026-05', from_user_id, to_user_id, amount, notes: '五月', ...more }
    return { payment, reply: await person.post(`${path}/settle`, payment) }
  }

  /** The records that settled something. */
  const settlements = async (): Promise<TransactionPayload[]> =>
    (await devices[0]!.pull())
      .filter(({ entity_type, payload }) => entity_type === 'transaction' && payload.type === 'TRANSFER')
      .map(({ payload }) => payload)

  return { book, path, people, devices, spend, report, balances, settle, settlements }
}

test('a month is shared by those who take part, to the last cent', async () => {
  const { path, people, devices, spend, report } = await openFamilyBook(3)
  const [lunch] = await spend(0, 6000, 1000)
  await spend(1, 2000)
  const { event, record, transfer, push } = devices[2]!
  await push(
    event('transaction', 'CREATE', record({ type: 'INCOME' })),
    event('transaction', 'CREATE', transfer()),
    event('transaction', 'CREATE', record({ trans_date: '2026-04-30' })),
    // Whoever changes a record takes nothing over.
    event('transaction', 'UPDATE', { id: lunch, version: 1, notes: '午饭' }),
  )

  expect(await report()).toMatchObject({
    total_expense: 90,
    participant_count: 3,
    per_capita: 30,
    is_balanced: false,
    members: [
      { actual_paid: 70, paid_percent: 77.8, target_share: 30, net_balance: 40, status: 'CREDITOR' },
      { actual_paid: 20, paid_percent: 22.2, target_share: 30, net_balance: -10, status: 'DEBTOR' },
      { actual_paid: 0, paid_percent: 0, target_share: 30, net_balance: -30, status: 'DEBTOR' },
    ],
    settlement_transfers: [{ amount: 30 }, { amount: 10 }],
  })
  expect(await report('2026-06')).toMatchObject({ total_expense: 0, is_balanced: true })

  await spend(1, 1)
  const shares = async () => (await report()).members.map(({ target_share }) => target_share).sort()
  expect(await shares()).toEqual([30, 30, 30.01])
  await people[0]!.put(`${path}/members/${people[2]!.user.id}`, { is_settlement_participant: 0 })
  expect(await shares()).toEqual([0, 45, 45.01])
  expect((await report()).members[2]).toMatchObject({ is_settlement_participant: 0, status: 'SETTLED' })
})

test('a debt is settled once, however often it is sent, and is open again once its record is deleted', async () => {
  const { path, people, devices, spend, report, balances, settle, settlements } = await openFamilyBook(2)
  await spend(0, 5000)
  expect(await balances()).toEqual([25, -25])

  const { payment, reply } = await settle(people[1]!)
  expect(reply.status).toBe(200)
  expect(await balances()).toEqual([0, 0])
  const names = people.map(({ phone }) => `尾号${phone.slice(-4)}`)
  expect((await report()).paid_transfers).toMatchObject([
    { from_name: names[1], to_name: names[0], amount: 25, trans_time: expect.stringMatching(/^\d\d:/) },
  ])
  // The answer was lost, and both press again.
  for (const person of people) expect((await person.post(`${path}/settle`, payment)).status).toBe(409)

  const [paid, ...others] = await settlements()
  expect(others).toEqual([])
  expect(paid).toMatchObject({
    business_kind: 'SETTLEMENT',
    account_id: null,
    amount_minor: 2500,
    notes: '五月',
  })
  // It is dated today, and no expense of any month.
  expect(await balances()).toEqual([0, 0])

  const { event, push } = devices[0]!
  const { id } = paid!
  // Less was paid than it said first.
  await push(event('transaction', 'UPDATE', { id, version: 1, amount: '20.00', amount_minor: 2000 }))
  expect(await balances()).toEqual([5, -5])
  await push(event('transaction', 'DELETE', { id, version: 2 }))
  expect(await balances()).toEqual([25, -25])
  expect((await people[1]!.post(`${path}/settle`, payment)).status).toBe(200)
})

test.each([
  ['from one account', [0], ['SETTLEMENT_OUT'], [-25, 0]],
  ['to one account', [undefined, 1], ['SETTLEMENT_IN'], [0, 25]],
  ['between two', [0, 1], ['SETTLEMENT_OUT', 'SETTLEMENT_IN'], [-25, 25]],
])('a debt paid %s moves their balances', async (_, [from, to], kinds, moved) => {
  const { people, devices, spend, balances, settle, settlements } = await openFamilyBook(2)
  const [{ accounts, event, push, balances: readBalances }] = devices as [(typeof devices)[number]]
  await spend(0, 5000)
  const before = await readBalances()
  const { reply } = await settle(people[0]!, {
    from_account_id: accounts[from!]?.id,
    to_account_id: accounts[to!]?.id,
  })
  expect(reply.status).toBe(200)

  const legs = await settlements()
  expect(legs.map(({ business_kind }) => business_kind)).toEqual(kinds)
  expect(legs.every(({ batch_id }) => Boolean(batch_id) === kinds.length > 1)).toBe(true)
  const after = await readBalances()
  expect(after.slice(0, 2).map((balance, at) => balance! - before[at]!)).toEqual(moved)

  // Any of its records takes the whole settlement with it.
  const { id, batch_id, type } = legs.at(-1)!
  await push(event('transaction', 'DELETE', { id, batch_id, type, version: 1 }))
  expect(await readBalances()).toEqual(before)
  expect(await balances()).toEqual([25, -25])
})

test('a deleted settlement does not come back once its debt was settled again', async () => {
  const { book, people, devices, spend, balances, settle, settlements } = await openFamilyBook(3)
  const [{ event, push }] = devices as [(typeof devices)[number]]
  const restore = (way: string) => people[0]!.post(`/api/transactions/${way}?book_id=${book.id}`)
  const remove = async (id: string) => push(event('transaction', 'DELETE', { id }))
  await spend(0, 9000)
  await settle(people[1]!)
  const [first] = await settlements()
  await remove(first!.id)
  // While the debt is open, the record may well come back.
  expect((await restore(`restore/${first!.id}`)).status).toBe(200)
  await remove(first!.id)

  for (const person of people.slice(1)) await settle(person)
  expect(await balances()).toEqual([0, 0, 0])
  expect(await restore(`restore/${first!.id}`)).toMatchObject({
    status: 409,
    body: { detail: '这笔账后来已经另行结清或重新导入，恢复它会重复计算' },
  })
  const [lunch] = await spend(1, 300)
  await remove(lunch!)
  expect((await restore('restore-all')).body.message).toBe(
    '已恢复 1 笔流水；1 笔没有恢复，因为后来已经另行结清或重新导入',
  )
  expect(await balances()).toEqual([-1, 2, -1])
})

test('whoever comes, goes or is exempted after a month was settled changes no debt of it', async () => {
  const { path, people, book, spend, balances, settle, report } = await openFamilyBook(3)
  const come = async () =>
    join(await household.register(), await invite({ ...people[0]!, bookId: book.id }, { max_uses: 1 }))
  await spend(0, 12000)
  await come()
  expect(await balances()).toEqual([90, -30, -30, -30])
  await settle(people[0]!)
  await come()
  await people[0]!.put(`${path}/members/${people[0]!.user.id}`, { is_settlement_participant: 0 })
  // The report tells who shares the month, not who would share another.
  expect((await report()).members.map((member) => member.is_settlement_participant)).toEqual([1, 1, 1, 1, 0])
  for (const { user } of people.slice(1)) await people[0]!.delete(`${path}/members/${user.id}`)
  expect((await balances()).sort()).toEqual([-30, -30, 0, 0, 60])
  expect((await report('2026-06')).members).toHaveLength(3)
})

test('members who were invited again still owe what they owed, and nothing more', async () => {
  const { path, people, book, spend, settle, report } = await openFamilyBook(4)
  const owed = async () =>
    (await report()).settlement_transfers.map(({ from_user_id, amount }) => [from_user_id, amount])
  const exempt = people[1]!.user.id
  await people[0]!.put(`${path}/members/${exempt}`, { is_settlement_participant: 0 })
  await spend(0, 9000)
  await settle(people[0]!)
  const open = await owed()
  expect(open).toEqual([[expect.any(String), 30]])
  for (const { user } of people.slice(1)) await people[0]!.delete(`${path}/members/${user.id}`)
  expect(await owed()).toEqual(open)
  const code = await invite({ ...people[0]!, bookId: book.id })
  for (const person of people.slice(1)) await join(person, code)
  expect(await owed()).toEqual(open)
})

test('whoever has left still counts in the months in which they paid', async () => {
  const { path, people, spend, report } = await openFamilyBook(3)
  await spend(1, 9000)
  for (const { user } of people.slice(1)) await people[0]!.delete(`${path}/members/${user.id}`)
  expect(await report()).toMatchObject({
    participant_count: 2,
    members: [{ net_balance: -45 }, { user_id: people[1]!.user.id, net_balance: 45 }],
  })
  expect((await report('2026-06')).members).toHaveLength(1)

  await people[0]!.put(`${path}/members/${people[1]!.user.id}`, { is_settlement_participant: 0 })
  expect(await report()).toMatchObject({
    participant_count: 1,
    members: [{ net_balance: -90 }, { net_balance: 90, is_settlement_participant: 0 }],
  })
})

test('without participants everybody bears what they have paid', async () => {
  const { path, people, spend, report } = await openFamilyBook(2, 'JPY')
  await spend(0, 500)
  for (const { user } of people) {
    await people[0]!.put(`${path}/members/${user.id}`, { is_settlement_participant: 0 })
  }
  expect(await report()).toMatchObject({ total_expense: 500, participant_count: 0, is_balanced: true })
})

test('nothing is settled with accounts that are none, or with one that pays itself', async () => {
  const { people, devices, spend, settle, balances } = await openFamilyBook(2)
  await spend(0, 5000)
  const { id } = devices[0]!.accounts[0]!
  expect((await settle(people[0]!, { from_account_id: 'nowhere' })).reply.status).toBe(422)
  expect((await settle(people[0]!, { from_account_id: id, to_account_id: id })).reply.status).toBe(422)
  expect((await settle(people[0]!, { month: '2026-13' })).reply.status).toBe(422)
  expect((await settle(people[0]!, { amount: 24.99 })).reply.status).toBe(409)
  expect(await balances()).toEqual([25, -25])
})
