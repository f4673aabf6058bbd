/*
 * Tests accounts from the operator's side and from that of the people concerned, through requests
 * to a running household. The household and the unlocked operator `lin` are shared by the tests,
 * so each test needs names of its own and must leave `lin` able to do the next one's work. Some
 * tests open the same database beside the server, to change or look at something at a moment that
 * requests alone could not reach.
 */
import { once } from 'node:events'
import http from 'node:http'
import { expect, test, vi } from 'vitest'
import { openDatabase } from '../../database/database'
import { openConsole } from '../../testing/console'
import { startHousehold } from '../../testing/household'
import { invite, join } from '../../testing/join-book'
import { requirePerson } from '../../people/users'
import { deletePerson } from './remove-person'

// The operators' log writes to the output, which would fill that of the tests.
vi.spyOn(process.stdout, 'write').mockReturnValue(true)

const household = await startHousehold()
const lin = await openConsole(household)
// Sub-accounts, password resets and new operators are refused while the console is locked.
await lin.unlock()

const PASSWORD = 'right horse'
const makeAccount = (username: string, more = {}) =>
  lin.post('/api/admin/users', { username, password: PASSWORD, role: 'user', ...more })
/**
 * Gives the bare reply, so that a refused login can be looked at too.
 */
const signIn = (username: string, password = PASSWORD) =>
  household.call('POST', '/api/auth/login', { username, password })

/**
 * Takes the first hit, so the keyword must fit one person alone.
 */
async function findPerson(keyword: string) {
  const found = await lin.get(`/api/admin/users/search?keyword=${keyword}`)
  return found.body.data.items[0]
}

test('whoever gets an account finds a book ready, and nobody else gets the same name', async () => {
  const { body } = await makeAccount(' Grandma ', { nickname: '奶奶' })
  expect(body.data.username).toBe('grandma')
  // The name was typed as ` Grandma ` and kept as `grandma`; any mixture of capitals must lead to
  // the same account, and may not make a second one.
  const grandma = await household.signIn('GRANDMA', PASSWORD)
  expect((await grandma.get('/api/books')).body).toMatchObject([{ name: '日常账本', is_default: 1 }])
  expect((await grandma.get('/api/auth/me')).body.user).toMatchObject({ nickname: '奶奶', role: 'user' })
  const { body: books } = await lin.get('/api/admin/books?keyword=grandma')
  expect(books.data).toMatchObject([{ name: '奶奶的账本' }])
  expect((await makeAccount('gRaNdMa')).status).toBe(409)
})

// Each case replaces one field of an otherwise good account. The last password is long enough,
// with nine characters, and fails for its leading space alone.
test.each([
  [{ username: '  ' }, '名字要有 3 到 32 个字符'],
  [{ username: '奶奶家' }, '名字要有 3 到 32 个字符'],
  [{ password: '7777777' }, '密码至少需要 8 个字符'],
  [{ password: ' 88888888' }, '首尾不能有空格'],
])('no account is made with %j', async (given, told) => {
  const { status, body } = await makeAccount('somebody', given)
  expect(status).toBe(422)
  expect(body.detail).toContain(told)
})

test('a login of its own writes into the book of a main account', async () => {
  const mother = await household.register()
  const child = { username: 'child', password: PASSWORD, nickname: '' }
  const give = (parent_user_id: string, more = {}) =>
    lin.post('/api/admin/sub-accounts', { ...child, parent_user_id, ...more })
  expect((await give('')).status).toBe(422)
  expect((await give(mother.user.id)).status).toBe(200)

  const { get, post, bookId } = await household.signIn('child', PASSWORD)
  // The child writes into the mother's book and has none of its own.
  expect(bookId).toBe(mother.bookId)
  expect((await get('/api/books')).body).toHaveLength(1)
  expect((await post('/api/v1/quick-record', { text: '打车 23.5' })).status).toBe(200)
  const { id, ...shown } = await findPerson('child')
  // The entry counts for whoever wrote it, but the book for its owner: hence one entry, 23.5 spent
  // and no book.
  expect(shown).toMatchObject({ is_sub: true, book_count: 0, tx_count: 1, total_spent: 23.5 })
  // A sub-account cannot be the main account of another.
  expect((await give(id, { username: 'grandchild' })).status).toBe(422)
})

test('a banned account stops at once, with its programs, and comes back with the same', async () => {
  const { phone, user, get, post } = await household.register(PASSWORD)
  // Made before the ban, to show later that the same token works again.
  const { token } = (await post('/api/v1/pat/generate', { name: 'shortcut' })).body
  const record = () =>
    household.call(
      'POST',
      '/api/v1/quick-record',
      { text: '打车 23.5' },
      { authorization: `Bearer ${token}` },
    )
  const setStatus = (status: number) => lin.post(`/api/admin/users/${user.id}/status`, { status })
  expect((await record()).status).toBe(200)

  await setStatus(0)
  // The login is gone, hence 401; the program's token is still known but refused, hence 403.
  expect((await get('/api/books')).status).toBe(401)
  expect((await record()).status).toBe(403)
  expect((await signIn(phone)).body.detail).toContain('已被封禁')
  // Only whoever knows the password learns of the ban. A wrong guess gets the same answer as for
  // an account that does not exist.
  expect((await signIn(phone, 'a guess')).body.detail).toBe('账号不存在或密码错误')

  await setStatus(1)
  // Lifting the ban does not bring the old login back, so one has to sign in again. The program's
  // token needs nothing new.
  expect((await get('/api/books')).status).toBe(401)
  expect((await signIn(phone)).status).toBe(200)
  expect((await record()).status).toBe(200)
})

/** Sends a request whose body arrives only after something else has happened. */
async function sendSlowly(path: string, token: string, body: object, meanwhile: () => Promise<unknown>) {
  // The length is announced with the headers, before the body itself is sent. `expect:
  // 100-continue` makes the server say when it has taken the headers.
  const text = JSON.stringify(body)
  const sent = http.request(household.address() + path, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${token}`,
      'content-type': 'application/json',
      'content-length': Buffer.byteLength(text),
      expect: '100-continue',
    },
  })
  sent.flushHeaders()
  // From here on the server has seen the token but not the body, so `meanwhile` falls exactly
  // between the two.
  await once(sent, 'continue')
  await meanwhile()
  sent.end(text)
  const [reply] = await once(sent, 'response')
  // The body of the reply is not read here, but has to be drained to let the connection go.
  reply.resume()
  return reply.statusCode
}

test('what somebody had begun to send before their ban counts no more', async () => {
  const { token, user, post } = await household.register(PASSWORD)
  const { token: shortcut } = (await post('/api/v1/pat/generate', { name: 'shortcut' })).body
  const setStatus = (status: number) => lin.post(`/api/admin/users/${user.id}/status`, { status })
  const ban = () => setStatus(0)
  // The token was good when the headers came. A check made only then would let the book through,
  // so it must hold after the body has arrived as well.
  expect(await sendSlowly('/api/books', token, { name: '东京' }, ban)).toBe(401)
  // The second request must again begin with a good token, or it would prove nothing about the
  // wait.
  await setStatus(1)
  expect(await sendSlowly('/api/v1/quick-record', shortcut, { text: '打车 23.5' }, ban)).toBe(403)
})

test('a new password ends all logins of somebody', async () => {
  const { phone, user, get } = await household.register(PASSWORD)
  const reset = { new_password: 'another horse' }
  expect((await lin.post(`/api/admin/users/${user.id}/reset-password`, reset)).status).toBe(200)
  expect((await get('/api/books')).status).toBe(401)
  // The old password now counts as a wrong one, and the new one opens the account.
  expect((await signIn(phone)).status).toBe(400)
  expect((await signIn(phone, 'another horse')).status).toBe(200)
})

/** Sends a request with a password, and changes the database before the server has checked it. */
async function changeDuring<Reply>(request: () => Promise<Reply>, change: string, id: string) {
  const database = openDatabase(household.dataFolder)
  // The sum of the password trials tells from outside that the server has begun to check a
  // password. Over an empty table it is null, which differs from the first number just as well.
  const countTrials = () =>
    database.get<{ sum: number }>('SELECT sum(count) AS sum FROM password_trials')!.sum
  const before = countTrials()
  // Not awaited yet: the change has to happen while this request is still under way.
  const reply = request()
  // `setImmediate` gives the server, in this same process, its turn between two looks.
  while (countTrials() === before) await new Promise(setImmediate)
  database.run(change, id)
  database.close()
  return reply
}

// The password sent is right when the check begins. The login must still be judged by what the
// account has become: 400 for the changed password, 403 for the ban.
test.each([
  ['a new password', `UPDATE users SET password = 'another' WHERE id = ?`, 400],
  ['a ban', 'UPDATE users SET status = 0 WHERE id = ?', 403],
])('%s holds for a login whose password is being checked', async (_, change, status) => {
  const { phone, user } = await household.register(PASSWORD)
  expect(await changeDuring(() => signIn(phone), change, user.id)).toMatchObject({ status })
})

test('an operator whose login has ended gets no second factor with the old password', async () => {
  const song = await openConsole(household, 'song')
  const { id } = await findPerson('song')
  // Unlocking asks for the password, and the login it came with is deleted during that check.
  const unlocked = await changeDuring(song.unlock, 'DELETE FROM logins WHERE user_id = ?', id)
  expect(unlocked.status).toBe(401)
  // Had a second factor been stored all the same, this login would now ask for it.
  expect((await signIn('song')).body.require_2fa).toBeUndefined()
})

test('the invitations of somebody who is banned let nobody in', async () => {
  const [owner, friend] = [await household.register(), await household.register()]
  const code = await invite(owner)
  await lin.post(`/api/admin/users/${owner.user.id}/status`, { status: 0 })
  // The code is refused only while its owner is banned; the same code lets the friend in
  // afterwards.
  expect((await join(friend, code)).status).toBe(400)
  await lin.post(`/api/admin/users/${owner.user.id}/status`, { status: 1 })
  expect((await join(friend, code)).status).toBe(200)
})

test('points for the assistant are given once, and none are taken that are not there', async () => {
  const { user } = await household.register()
  const adjust = (delta_points: number, key = '') =>
    lin.post(
      '/api/v1/admin/ai/adjust-user-points',
      { user_id: user.id, delta_points, reason: '补偿' },
      { 'idempotency-key': key },
    )
  // Both requests carry one key, so the second gives the first one's answer. Booked twice, 5000
  // points would make 110000 out of the 100000 at the start.
  for (let time = 0; time < 2; time += 1) {
    expect((await adjust(5000, 'the same deed')).body.new_balance).toBe(105_000)
  }
  // Half a point is refused, and so is one more than there is; taking exactly all of them leaves
  // 0.
  expect((await adjust(0.5)).status).toBe(422)
  expect((await adjust(-105_001)).status).toBe(422)
  expect((await adjust(-105_000)).body.new_balance).toBe(0)
})

test('an operator is made only by one who has unlocked the console, and then needs a link', async () => {
  const role = { role: 'admin' }
  expect((await makeAccount('wang', role)).status).toBe(200)
  await lin.post('/api/admin/auth/lock-privacy')
  // Locked, `lin` is still an operator but may not make another one.
  expect((await makeAccount('zhao', role)).status).toBe(423)
  const { body } = await signIn('wang')
  const headers = { authorization: `Bearer ${body.token}` }
  // `wang` is an operator with a good login, but the browser has no pass from a link, and the
  // login alone does not open the console.
  expect((await household.call('GET', '/api/admin/books', undefined, headers)).status).toBe(403)
})

// `deletePerson` by itself leaves the book in place, as after a server that stopped before
// clearing. The next start has to find and remove it.
test('what a stop of the server has left of a deleted account goes with its next start', async () => {
  const { user, bookId } = await household.register()
  const isThere = () => {
    const database = openDatabase(household.dataFolder)
    const book = database.get('SELECT 1 FROM books WHERE id = ?', bookId)
    database.close()
    return Boolean(book)
  }
  await household.restart(() => {
    const database = openDatabase(household.dataFolder)
    deletePerson(database, requirePerson(database, user.id))
    database.close()
    expect(isThere()).toBe(true)
  })
  // The clearing may still be going on when the restart is done, so the test looks again until the
  // book is gone.
  await vi.waitFor(() => expect(isThere()).toBe(false))
})
