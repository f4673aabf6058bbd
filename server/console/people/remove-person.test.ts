import { describe, expect, test, vi } from 'vitest'
import { hasLeft } from '../../books/books'
import { listCreators } from '../../books/creators'
import { openLogin } from '../../people/logins'
import { addUser, findUserByName } from '../../people/users'
import { addMember, addPerson } from '../../testing/family-things'
import { openFamily } from '../../testing/family'
import { givePass, renewLink } from '../passes'

vi.spyOn(process.stdout, 'write').mockReturnValue(true)

const { app, database } = await openFamily()
const { id: operator } = addUser(database, { phone: 'lin', password: '', role: 'admin' })
const [cookie] = givePass(database, renewLink(database, operator))!.split(';')
const headers = { cookie, authorization: `Bearer ${openLogin(database, operator)}` }

const remove = async (id: string, query = 'confirm_text=confirm&purge=true', more = {}) => {
  const request = { method: 'DELETE', url: `/api/admin/users/${id}?${query}` } as const
  const reply = await app.inject({ ...request, headers: { ...headers, ...more } })
  return { status: reply.statusCode, text: reply.body }
}

const bookIds = () => database.all<{ id: string }>('SELECT id FROM books').map(({ id }) => id)

/** All rows that hold a text, by their tables. */
function rowsWith(text: string) {
  const tables = database.all<{ name: string }>(`SELECT name FROM sqlite_schema WHERE type = 'table'`)
  return Object.fromEntries(
    tables.flatMap(({ name }) => {
      const rows = database
        .all<Record<string, unknown>>(`SELECT * FROM ${name}`)
        .filter((row) => Object.values(row).some((value) => String(value).includes(text)))
      return rows.length ? [[name, rows]] : []
    }),
  )
}

/** They name people in ways of their own, and those of `addPerson` are there already. */
const SPECIAL = ['users', 'members', 'changes', 'notices']

/** Makes up a row in each table that can name somebody, also in those that are yet to come. */
function fillTables(id: string) {
  const tables = database.all<{ name: string }>(`SELECT name FROM sqlite_schema WHERE type = 'table'`)
  for (const { name: table } of tables.filter(({ name }) => !SPECIAL.includes(name))) {
    const columns = database.all<{ name: string; type: string; names: string | null }>(
      `SELECT name, type, "table" AS names FROM pragma_table_info(@table)
       LEFT JOIN pragma_foreign_key_list(@table) ON "from" = name`,
      { table },
    )
    const isPerson = ({ name, names }: (typeof columns)[0]) => names === 'users' || /user|_by$/.test(name)
    if (!columns.some(isPerson)) continue
    const values = columns.map((column) => {
      if (column.names || isPerson(column)) return id
      return column.type === 'TEXT' ? '0' : column.type === 'BLOB' ? Buffer.from('') : 0
    })
    database.run(`INSERT OR IGNORE INTO ${table} VALUES (${values.map(() => '?').join()})`, ...values)
    expect(rowsWith(id), `No row of ${table} could be made up`).toHaveProperty(table)
  }
}

test('of somebody who is deleted nothing is left but what they recorded with others', async () => {
  addPerson(database, 'grandma')
  addMember(database, 'ours', 'grandma', 'editor', { member_alias: 'grandma', avatar_emoji: '👵' })
  addMember(database, 'grandma', 'aunt', 'viewer', { left_at: '2026-05-02' })
  fillTables('grandma')

  expect((await remove('grandma')).status).toBe(200)
  await vi.waitFor(() => expect(rowsWith('secret of grandma')).toEqual({}))
  await vi.waitFor(() => expect(bookIds()).not.toContain('grandma'))
  await vi.waitFor(() => {
    // The log tells who was deleted, the feed of the others that a member has left, and `former_members` who was in a book.
    const left = Object.keys(rowsWith('grandma')).sort()
    const hint = 'Let a row that names somebody go with them: REFERENCES users ON DELETE CASCADE'
    expect(left, hint).toEqual(['changes', 'former_members', 'members', 'operator_log', 'users'])
  })
  expect(listCreators(database, 'ours')).toContainEqual({
    creator_id: 'grandma',
    creator_name: '已注销用户',
    creator_emoji: '👤',
  })
  // Devices that have not heard of it yet put away what they still had to send.
  expect(['aunt', 'onlooker'].map((id) => hasLeft(database, id, 'grandma'))).toEqual([true, false])
  expect((await remove('grandma')).status).toBe(404)
})

test('the drafts of the deleted in the books of others can still be checked', async () => {
  expect((await remove('onlooker')).status).toBe(200)
  await vi.waitFor(() => expect(bookIds()).not.toContain('onlooker'))
  const device = 'SELECT name, signing_jwk FROM encrypted_devices WHERE id = ?'
  expect(database.get(device, 'onlooker')).toEqual({ name: '', signing_jwk: expect.stringContaining('"x"') })
})

describe('who may be deleted, with which of their books', () => {
  for (const id of ['single', 'host', 'guest', 'parent']) addPerson(database, id)
  addMember(database, 'host', 'guest', 'editor', { left_at: '2026-05-02' })
  addUser(database, { phone: 'child', password: '', mainAccount: 'parent' })
  const { id: child } = findUserByName(database, 'child')!
  addMember(database, 'parent', child, 'editor')

  test.each([
    ['somebody alone', 'single', 200, ['single'], '用户 [single] 已安全清理'],
    ['somebody whom the others have left', 'host', 200, ['host'], ''],
    ['a member in a book of others', 'aunt', 200, ['aunt'], ''],
    ['the owner of a book with others', 'ours', 409, [], '「book of ours」里还有 6 位成员'],
    ['a main account that others write for', 'parent', 409, [], '「book of parent」里还有 1 位成员'],
    ['a login without a book', child, 200, [], ''],
    ['the same main account, alone by now', 'parent', 200, ['parent'], ''],
    ['an operator', operator, 409, [], '不能在这里封禁或删除管理员'],
    ['somebody who is not here', 'nobody', 404, [], ''],
  ])('%s', async (_, id, status, books, told) => {
    const before = bookIds()
    const reply = await remove(id)
    expect(reply.status).toBe(status)
    expect(reply.text).toContain(told)
    await vi.waitFor(() => expect(before.filter((book) => !bookIds().includes(book))).toEqual(books))
  })
})

test('whoever deletes again, because the answer was lost, hears that it was done', async () => {
  addPerson(database, 'cousin')
  database.run(`UPDATE users SET phone = '13800005678' WHERE id = 'cousin'`)
  const key = { 'idempotency-key': 'lost' }
  const first = await remove('cousin', undefined, key)
  expect(first.status).toBe(200)
  expect(await remove('cousin', undefined, key)).toEqual(first)
  await vi.waitFor(() => expect(bookIds()).not.toContain('cousin'))
})

test('only the name or the word confirms a deletion, also as far as a number is shown', async () => {
  addPerson(database, 'uncle')
  database.run(`UPDATE users SET phone = '13800001234' WHERE id = 'uncle'`)
  const attempts = ['', 'uncle', '1380000123', '13800001234', '138****1234', 'ConFirm']
  const statuses = attempts.map(async (typed) => (await remove('uncle', `confirm_text=${typed}`)).status)
  expect(await Promise.all(statuses)).toEqual([422, 422, 422, 200, 200, 200])
  // Archived, with all that is theirs.
  expect(findUserByName(database, '13800001234')).toMatchObject({ id: 'uncle', status: -1 })
  expect(bookIds()).toContain('uncle')
})
