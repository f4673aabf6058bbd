import { cpSync, rmSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import type { Book } from '@/ledger/types'
import { openDatabase } from '../database/database'
import { openDevice, type Device } from '../testing/device'
import { startHousehold, type Person } from '../testing/household'
import { invite, join } from '../testing/join-book'

const household = await startHousehold()
const { dataFolder } = household
const backup = `${dataFolder}-backup`

const son = await household.register()
let mother: Person
let father: Person
let phone: Device
let tablet: Device
let bookId: string

/** A book of mother and father, of whose server a backup has just been made. */
beforeEach(async () => {
  mother = await household.register()
  father = await household.register()
  bookId = mother.bookId
  await join(father, await invite(mother))
  phone = await openDevice(mother)
  tablet = await openDevice(father, bookId)
  await phone.push(create(phone.record({ id: 'old', notes: '早饭' })))
  await household.restart(() => {
    rmSync(backup, { recursive: true, force: true })
    cpSync(dataFolder, backup, { recursive: true })
  })
})

const create = (record: object) => phone.event('transaction', 'CREATE', record)
const change = (id: string, version: number, more: object) =>
  phone.event('transaction', 'UPDATE', { id, version, ...more })

const goBack = () =>
  household.restart(() => {
    rmSync(dataFolder, { recursive: true })
    cpSync(backup, dataFolder, { recursive: true })
  })

const presentPast = async () => (await mother.get('/api/health')).body.past
const askAbout = async (known: string) =>
  (await mother.get(`/api/sync/past?book_id=${bookId}&known=${known}`)).body

const rowsNow = async (): Promise<any[]> =>
  (await mother.get(`/api/sync/bootstrap?book_id=${bookId}`)).body.rows

/** As a device would do it that holds these records. */
async function bringBack(person: Person, records: object[]) {
  const post = (what: string) => person.post(`/api/sync/past/${what}?book_id=${bookId}`, { records })
  const { wanted } = (await post('wanted')).body
  expect((await post('records')).body).toEqual({ status: 'ok' })
  return wanted
}

test('the server knows every past but one that it has lost, and goes on after all that was seen there', async () => {
  const known = await presentPast()
  await household.restart()
  expect(await presentPast()).not.toBe(known)
  expect(await askAbout(known)).toMatchObject({ past: await presentPast(), is_known: true })

  await phone.push(create(phone.record()))
  const seen = await phone.latestSeq()
  await goBack()
  expect(await askAbout(known)).toMatchObject({ is_known: false, capabilities: { add: true, edit: true } })
  const { headers } = await mother.get(`/api/categories?book_id=${bookId}`)
  expect(Number(headers.get('x-coinquill-metadata-seq'))).toBeGreaterThan(seen)
  expect(headers.get('x-coinquill-past')).toBe(await presentPast())
})

test('what a device holds comes back as it was, in the place of older versions only', async () => {
  const transfer = phone.transfer({ notes: '存钱' })
  await phone.push(
    change('old', 1, { notes: '早饭和豆浆' }),
    tablet.event('transaction', 'CREATE', tablet.record({ id: 'lunch', notes: '午饭' })),
    create(transfer),
  )
  await tablet.push(tablet.event('transaction', 'CREATE', tablet.record({ id: 'tea', notes: '下午茶' })))
  const held = await rowsNow()
  await goBack()

  await phone.push(create(phone.record({ id: 'new' })))
  const older = { ...phone.record({ id: 'new', notes: '旧的' }), version: 1 }
  expect((await bringBack(mother, [...held, older])).sort()).toEqual(held.map(({ id }) => id).sort())
  expect(await bringBack(father, held)).toEqual([])
  const present = await rowsNow()
  expect(present.filter(({ id }) => id !== 'new')).toEqual(held)
  expect(present.find(({ id }) => id === 'new')).toMatchObject({ notes: '早餐' })
})

test('what a newer version has no longer is gone on every device', async () => {
  await phone.push(change('old', 1, { tag: '豆浆', tags: ['豆浆'] }))
  const since = await phone.latestSeq()
  const { tag: _, tags: __, trans_time: ___, ...newer } = { ...phone.record({ id: 'old' }), version: 3 }
  await bringBack(mother, [newer])
  // Devices lay a change over what they hold.
  expect((await phone.pull(since)).map(({ payload }) => payload)).toMatchObject([
    { tag: null, tags: [], trans_time: null },
  ])
})

test('a lost record is by whoever it names, else by its sender, and the author of any other never changes', async () => {
  const by = (creator_id?: string) => ({ ...phone.record({ book_id: 'elsewhere' }), creator_id })
  const records = [by(father.user.id), by('somebody'), by()]
  await bringBack(father, [
    ...records,
    { ...phone.record({ id: 'old' }), version: 2, creator_id: father.user.id },
  ])
  const authors = new Map((await rowsNow()).map((row) => [row.id, row.creator_id]))
  const [lost, ofAnother, own] = records.map(({ id }) => authors.get(id))
  expect([lost, ofAnother, own]).toEqual([father.user.id, 'somebody', father.user.id])
  expect(authors.get('old')).toBe(mother.user.id)
  // It is in the book that was asked for, whatever it says.
  expect((await rowsNow()).map(({ book_id }) => book_id)).toEqual([bookId, bookId, bookId, bookId])
  // No other request may say so.
  await phone.push(create({ ...phone.record({ id: 'sent' }), creator_id: father.user.id }))
  expect((await rowsNow()).find(({ id }) => id === 'sent').creator_id).toBe(mother.user.id)
})

test('what somebody paid who joined after the backup is theirs all the while, and they are awaited', async () => {
  await join(son, await invite(mother), { member_alias: '儿子', avatar_emoji: '👦' })
  const laptop = await openDevice(son, bookId)
  await laptop.push(
    laptop.event('transaction', 'CREATE', laptop.record({ amount_minor: 60000 })),
    laptop.event('transaction', 'CREATE', laptop.record({ amount_minor: 9000, trans_date: '2026-04-02' })),
  )
  const report = async (month: string) =>
    (await mother.get(`/api/books/${bookId}/settlement?month=${month}`)).body
  const [{ from_user_id, to_user_id, amount }] = (await report('2026-04')).settlement_transfers
  const payment = { month: '2026-04', from_user_id, to_user_id, amount, notes: '四月' }
  expect((await mother.post(`/api/books/${bookId}/settle`, payment)).status).toBe(200)
  const reports = async () => [await report('2026-04'), await report('2026-05')]
  const [held, before] = [await rowsNow(), await reports()]
  expect(before).toMatchObject([{ paid_transfers: [{ to_name: '儿子' }] }, { awaited: [] }])

  await goBack()
  await bringBack(mother, held)
  const awaited = [{ user_id: son.user.id, name: '儿子' }]
  expect(await reports()).toEqual(before.map((month) => ({ ...month, awaited })))
  expect(await rowsNow()).toEqual(held)
  // They may owe a part of what others have paid since.
  expect(await report('2026-06')).toMatchObject({ members: [{}, {}], awaited })

  await join(son, await invite(mother), { member_alias: '儿子', avatar_emoji: '👦' })
  expect(await reports()).toEqual(before)
})

test('whoever joined after the backup and has paid nothing is awaited, too, but not for ever', async () => {
  await join(son, await invite(mother), { member_alias: '儿子' })
  const books: Book[] = (await mother.get('/api/books')).body
  const people = books.find(({ id }) => id === bookId)!.creators
  await goBack()
  await mother.post(`/api/sync/past/entries?book_id=${bookId}`, { category: [], account: [], people })
  const awaitedIn = async (month: string) =>
    (await mother.get(`/api/books/${bookId}/settlement?month=${month}`)).body.awaited
  expect(await awaitedIn('2026-05')).toEqual([{ user_id: son.user.id, name: '儿子' }])
  // They may have left for good.
  expect(await awaitedIn('2099-01')).toEqual([])
})

test('whoever may only add brings back what is new and what they have recorded, and nothing else', async () => {
  const database = openDatabase(dataFolder)
  database.run('UPDATE members SET can_edit = 0 WHERE user_id = ?', father.user.id)
  database.close()
  await bringBalances(father, (await phone.latestSeq()) + 1, '300', '50')
  expect((await phone.balances()).slice(1)).toEqual([0, 0, 50])
  await bringBack(father, [
    { ...phone.record({ id: 'own' }), creator_id: father.user.id },
    { ...phone.record({ id: 'hers' }), creator_id: mother.user.id },
    { ...phone.record({ id: 'old' }), version: 2 },
  ])
  expect((await rowsNow()).map(({ id, version }) => [id, version]).sort()).toEqual([
    ['old', 1],
    ['own', 1],
  ])
})

/** The same line of a file, as it was imported on that day. */
const imported = (day: number, version = 1) => ({
  ...phone.record({ id: `import-${day}`, source_type: 'CSV_IMPORT', source_ref: 'csv:noodles:0' }),
  created_at: `2026-06-0${day}T08:00:00.000Z`,
  version,
})

test('a line of a file stands in the book once, as it was imported last', async () => {
  for (const held of [imported(2), imported(1), imported(3), imported(2, 3)]) await bringBack(mother, [held])
  expect((await rowsNow()).map(({ id }) => id).sort()).toEqual(['import-3', 'old'])
})

test('a debt that no month could make out is none', async () => {
  const people = { from_user_id: mother.user.id, to_user_id: father.user.id }
  const debts = [
    { ...people, month: '2026-05', sharers: 5 },
    { ...people, month: 5 },
    'nonsense',
    [],
    { sharers: [] },
  ]
  await bringBack(
    mother,
    debts.map((settlement) => ({ ...phone.record(), settlement })),
  )
  const { status, body } = await mother.get(`/api/books/${bookId}/settlement?month=2026-05`)
  expect([status, body.paid_transfers]).toEqual([200, []])
})

test('a transfer has two records, however many are brought', async () => {
  const legs = ['1', '2', '3', '4'].map((id) => phone.record({ id, type: 'TRANSFER', batch_id: 'batch' }))
  await bringBack(mother, legs.slice(0, 3))
  await bringBack(mother, legs)
  expect((await rowsNow()).map(({ id }) => id).sort()).toEqual(['1', '2', 'old'])
})

const many = <Row>(count: number, make: (index: number) => Row) =>
  Array.from({ length: count }, (_, index) => make(index))

async function timeTransfers() {
  const begun = performance.now()
  const batch = (index: number) => ({ type: 'TRANSFER', batch_id: `${begun} ${index >> 1}` }) as const
  await bringBack(
    mother,
    many(200, (index) => phone.record(batch(index))),
  )
  return performance.now() - begun
}

test('transfers come back as fast into a large book as into a small one', async () => {
  const small = await timeTransfers()
  for (let page = 0; page < 8; page += 1) {
    const records = many(1000, () => phone.record())
    await bringBack(mother, records)
  }
  expect((await timeTransfers()) / small).toBeLessThan(5)
})

test('categories and accounts come back first, and with a record also a deleted account', async () => {
  const body = {
    category: [{ id: 'pets', data: { name: '宠物', type: 'EXPENSE', sort_order: 9 } }],
    account: [
      { id: 'jar', data: { name: '零钱罐', initial_balance: '5.00', initial_balance_minor: 500 } },
      { id: phone.accounts[0]!.id, data: { name: '别的名字' } },
    ],
  }
  expect((await mother.post(`/api/sync/past/entries?book_id=${bookId}`, body)).status).toBe(200)
  const accounts = async (): Promise<any[]> => (await mother.get(`/api/accounts?book_id=${bookId}`)).body
  expect((await accounts()).map(({ name }) => name).sort()).toEqual(
    [...phone.accounts.map(({ name }) => name), '零钱罐'].sort(),
  )
  expect((await accounts()).find(({ id }) => id === 'jar')).toMatchObject({ current_balance: 5 })

  const [, , spare] = phone.accounts
  const seen = { name: spare!.name, sub_title: '', card_number: '', icon: '', sort_order: spare!.sort_order }
  await phone.push(phone.event('account', 'DELETE', { id: spare!.id, base: seen }))
  expect(await accounts()).toHaveLength(3)
  await bringBack(mother, [phone.record({ account_id: spare!.id })])
  expect(await accounts()).toHaveLength(4)
  // Its device has heard that this account was deleted after the backup, and knows no more of it than the record does.
  await bringBack(mother, [phone.record({ account_id: 'card', account_name: '饭卡' })])
  expect((await accounts()).at(-1)).toMatchObject({ id: 'card', name: '饭卡' })
})

const accountWith = (initial_balance: string, id: string) => ({
  id,
  data: { name: '零钱', initial_balance, initial_balance_minor: Number(initial_balance) * 100 },
})

/** The figures of two accounts, as a device holds them that had seen so much of the lost past. */
function bringBalances(person: Person, seen_seq: number, wallet: string, jar: string) {
  const account = [accountWith(wallet, phone.accounts[1]!.id), accountWith(jar, 'jar')]
  return person.post(`/api/sync/past/entries?book_id=${bookId}`, { category: [], account, seen_seq })
}

test('the balances counted last before the loss come back, whichever phone is first', async () => {
  const seen = await phone.latestSeq()
  const balances = async () => (await phone.balances()).slice(1).filter(Boolean)
  await goBack()
  await bringBalances(father, seen + 1, '300', '50')
  expect(await balances()).toEqual([300, 50])
  await bringBalances(mother, seen + 2, '500', '80')
  await bringBalances(father, seen + 1, '300', '50')
  expect(await balances()).toEqual([500, 80])

  const counted = {
    adjustment_schema: 1,
    account_id: 'jar',
    currency: 'CNY',
    new_balance_minor: 9000,
    expected_balance_minor: 8000,
    expected_initial_minor: 8000,
    result_initial_minor: 9000,
    remark: '',
  }
  await mother.post('/api/sync/batch-push-conditional', {
    events: [phone.event('account_adjust', 'CREATE', counted)],
  })
  await bringBalances(father, seen + 3, '600', '70')
  expect(await balances()).toEqual([600, 90])
})

test('a settled debt comes back settled', async () => {
  await tablet.push(tablet.event('transaction', 'CREATE', tablet.record({ amount_minor: 2000 })))
  const address = `/api/books/${bookId}/settlement?month=2026-05`
  const [open] = (await mother.get(address)).body.settlement_transfers
  const { from_user_id, to_user_id, amount } = open
  const payment = { month: '2026-05', from_user_id, to_user_id, amount, notes: '五月' }
  expect((await mother.post(`/api/books/${bookId}/settle`, payment)).status).toBe(200)
  const [held, report] = [await rowsNow(), (await mother.get(address)).body]
  expect(report).toMatchObject({ is_balanced: true, paid_transfers: [{ amount }] })

  await goBack()
  await bringBack(mother, held)
  expect((await mother.get(address)).body).toEqual(report)
})

test('a change that was booked in the lost past counts as booked when another device was faster', async () => {
  const [record, transfer] = [create(phone.record()), create(phone.transfer())]
  await phone.push(record, transfer)
  const held = await rowsNow()
  await goBack()
  await bringBack(father, held)
  expect(await phone.push(record, transfer)).toMatchObject({ codes: [] })
  expect((await rowsNow()).map(({ id }) => id)).toEqual(held.map(({ id }) => id))
})

test('what was restored and deleted again in the lost past stays deleted', async () => {
  await phone.push(phone.event('transaction', 'DELETE', { id: 'old', version: 1 }))
  const held = { ...phone.record({ id: 'old' }), version: 3 }
  await phone.push(phone.event('transaction', 'DELETE', held))
  expect(await bringBack(father, [held])).toEqual([])
  expect(await rowsNow()).toEqual([])
})

test('whoever deletes what the server has lost, or knows in an older version, deletes it for all', async () => {
  const transfer = phone.transfer()
  await phone.push(change('old', 1, { notes: '早饭和豆浆' }), create(transfer))
  const held = await rowsNow()
  await goBack()
  const remove = (payload: object) => phone.event('transaction', 'DELETE', payload)
  const { id, related_ids, batch_id } = transfer
  const deletions = [remove({ id: 'old', version: 2 }), remove({ id, related_ids, batch_id, version: 1 })]
  expect(await phone.push(...deletions)).toMatchObject({ codes: [] })

  await bringBack(father, held)
  // Another device had seen the transfer changed.
  const changed = held.filter((row) => row.batch_id).map((row) => ({ ...row, version: row.version + 2 }))
  await bringBack(mother, changed)
  expect(await rowsNow()).toEqual([])
  const { data } = (await mother.get(`/api/transactions/deleted?book_id=${bookId}`)).body
  expect(data.map((row: any) => row.batch_id ?? row.id).sort()).toEqual([batch_id, 'old'].sort())
})
