import { cpSync, rmSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import type { Book } from '@/ledger/types'
import type { HeldLedger } from '@/protocol/people'
import { deletePerson } from '../console/people/remove-person'
import { openDatabase } from '../database/database'
import { findPerson } from '../people/users'
import { openDevice } from '../testing/device'
import { startHousehold, type Person } from '../testing/household'
import { invite, join } from '../testing/join-book'

const household = await startHousehold()
const { dataFolder } = household
const backup = `${dataFolder}-backup`
const stranger = await household.register()
await household.restart(() => cpSync(dataFolder, backup, { recursive: true }))

/** Registered after the backup. */
let lin: Person
let held: HeldLedger

beforeEach(async () => {
  lin = await household.register()
  held = await readHeld(lin)
})

/** As the device of somebody remembers it. */
async function readHeld({ user, get }: Person): Promise<HeldLedger> {
  const books: Book[] = (await get('/api/books')).body
  return {
    user_id: user.id,
    books: books.map(({ id, name, currency, proof }) => ({ id, name, currency, proof }) as any),
  }
}

/** As its device would bring back a list. */
const entriesOf = (rows: any[]) =>
  rows.map(({ id, name, type, group_type, sort_order, icon_key }) => ({
    id,
    data: { name, type, ...(group_type && { group_type }), ...(icon_key && { icon_key }), sort_order },
  }))

const figuresOf = (rows: any[]) => rows.map(({ id, name, current_balance }) => [id, name, current_balance])

const goBack = () =>
  household.restart(() => {
    rmSync(dataFolder, { recursive: true })
    cpSync(backup, dataFolder, { recursive: true })
  })

const register = (phone: string, ledger?: HeldLedger) =>
  household.call('POST', '/api/auth/register', { phone, password: 'six by nine', held: ledger })

test('whoever the server has lost registers again as whom they were, and their device brings back the rest', async () => {
  const phone = await openDevice(lin)
  const [wallet] = phone.accounts
  await phone.push(
    phone.event('transaction', 'CREATE', phone.record()),
    phone.event('account', 'UPDATE', {
      id: wallet!.id,
      data: { name: '饭卡' },
      base: { name: wallet!.name },
    }),
  )
  const ask = async (path: string) => (await lin.get(`/api/${path}?book_id=${lin.bookId}`)).body
  const read = async () => [
    (await ask('sync/bootstrap')).rows,
    await ask('accounts'),
    await ask('categories'),
  ]
  const before = await read()
  await goBack()

  const { status, body } = await register(lin.phone, held)
  expect([status, body.user.id]).toEqual([200, lin.user.id])
  lin = await household.signIn(lin.phone, 'six by nine')
  const bring = (what: string, content: object) =>
    lin.post(`/api/sync/past/${what}?book_id=${held.books[0]!.id}`, content)
  const [records, accounts, categories] = before
  const entries = { account: entriesOf(accounts), category: entriesOf(categories) }
  expect((await bring('entries', entries)).status).toBe(200)
  expect((await bring('records', { records })).status).toBe(200)
  const after = await read()
  expect(after[0]).toEqual(before[0])
  expect(after.slice(1).map(figuresOf)).toEqual(before.slice(1).map(figuresOf))
})

test('a device that had not read the lists of a lost book gets new ones', async () => {
  await goBack()
  await register(lin.phone, held)
  lin = await household.signIn(lin.phone, 'six by nine')
  await lin.post(`/api/sync/past/entries?book_id=${lin.bookId}`, { account: [], category: [] })
  expect((await openDevice(lin)).accounts).not.toEqual([])
})

test('nobody takes the id of another by naming it', async () => {
  const proof = (await readHeld(stranger)).books[0]!.proof
  const [book] = held.books
  const attempts: [string, HeldLedger][] = [
    [lin.phone, { ...held, books: [] }],
    [lin.phone, { ...held, books: [{ ...book!, proof: undefined }] }],
    [lin.phone, { ...held, books: [{ ...book!, proof }] }],
    [lin.phone, { ...held, books: [{ ...book!, id: stranger.bookId }] }],
    [lin.phone, { ...held, user_id: 'somebody' }],
    ['13900000001', held],
  ]
  await goBack()
  for (const [phone, ledger] of attempts) {
    expect(await register(phone, ledger)).toMatchObject({
      status: 409,
      body: { detail: { code: 'LEDGER_UNPROVEN' } },
    })
  }
  // Whoever goes on all the same is somebody new.
  expect((await register(lin.phone)).body.user.id).not.toBe(lin.user.id)
})

test('whoever registered again elsewhere hears so where their ledger lies, and gets it back once the new account is gone', async () => {
  const login = (ledger?: HeldLedger) =>
    household.call('POST', '/api/auth/login', { username: lin.phone, password: 'six by nine', held: ledger })
  await goBack()
  const { body } = await register(lin.phone)
  expect(await login(held)).toMatchObject({
    status: 409,
    body: { detail: { code: 'LEDGER_UNPROVEN', message: expect.stringContaining('管理员') } },
  })
  expect((await login()).body.user.id).toBe(body.user.id)
  // What another server has is not lost.
  expect((await login({ user_id: 'elsewhere', books: held.books })).status).toBe(200)

  const database = openDatabase(dataFolder)
  deletePerson(database, findPerson(database, body.user.id)!)
  database.close()
  expect((await register(lin.phone, held)).body.user.id).toBe(lin.user.id)
  expect((await login(held)).status).toBe(200)
})

test('what the server knows stays with whom it belongs to', async () => {
  const { body } = await register('13900000002', held)
  expect(body.user.id).not.toBe(lin.user.id)
  const newcomer = await household.signIn('13900000002', 'six by nine')
  expect(newcomer.bookId).not.toBe(lin.bookId)

  await join(stranger, await invite(lin))
  const books: Book[] = (await stranger.get('/api/books')).body
  expect(books.map(({ id, proof }) => [id, Boolean(proof)])).toEqual([
    [stranger.bookId, true],
    [lin.bookId, false],
  ])
})
