/*
 * Checks the ways in which a device reads a book: full download, financial checkpoint, feed pages
 * and recovery snapshot. `download` follows the cursors to the end and lets the caller disturb the
 * book after each page, so the tests can show that the pages still belong together. Each test has
 * a newly registered person, while the household runs on through the file.
 */
import { beforeEach, expect, test } from 'vitest'
import { openDevice, type Device } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
let device: Device
beforeEach(async () => {
  device = await openDevice(await household.register())
})

const create = (fields = {}) => device.event('transaction', 'CREATE', device.record(fields))
const remove = (id: string) => device.event('transaction', 'DELETE', { id })

/** Downloads in pages of two; something happens in the book after each page. */
async function download(request: string, meanwhile: () => Promise<unknown>) {
  const pages: any[] = []
  do {
    const cursor = pages.length ? `&cursor=${pages.at(-1).next_cursor}` : ''
    const { status, body } = await device.person.get(
      `/api/sync/${request}?book_id=${device.bookId}&limit=2${cursor}`,
    )
    expect(status).toBe(200)
    // The checkpoint wraps its page in `data`, the bootstrap does not.
    pages.push(body.data ?? body)
    // This also runs after the last page, before the loop looks at `has_more`.
    await meanwhile()
  } while (pages.at(-1).has_more)
  return { pages, rows: pages.flatMap(({ rows }) => rows) }
}

test('a full download shows the book as it was when it began, whatever happens meanwhile', async () => {
  // The ids are pushed out of order to show that the download sorts them. As 'c' is deleted before
  // it begins, four records are left for two pages.
  const events = ['b', 'd', 'a', 'e', 'c'].map((id) => create({ id }))
  await device.push(...events, remove('c'))
  const anchor = await device.latestSeq()

  const remaining = ['d', 'b', 'e']
  const { pages, rows } = await download('bootstrap', async () => {
    // `pop` takes 'e' first, just after the page with 'a' and 'b'. It is thus deleted before its
    // own page is read and has to appear there all the same, while the new 'ee' must not.
    const id = remaining.pop()
    await device.push(create(), ...(id ? [remove(id), create({ id: `${id}${id}` })] : []))
    // A restart between the pages shows that the cursor alone is enough to go on.
    await household.restart()
  })
  expect(rows.map(({ id, amount }) => [id, amount])).toEqual(['a', 'b', 'd', 'e'].map((id) => [id, '12.50']))
  for (const page of pages) {
    // The book has moved on by the second page, yet both numbers stay where the download began.
    expect(page).toMatchObject({ book_id: device.bookId, anchor_seq: anchor, observed_seq: anchor })
    expect(page.snapshot_id).toBe(pages[0].snapshot_id)
  }
})

test('the checkpoint holds every fact with its postings, in one order', async () => {
  const transfer = device.transfer()
  await device.push(
    create({ id: 'b', category_id: 'food' }),
    create({ id: 'a', type: 'INCOME', amount_minor: 300, amount: '3.00' }),
    create({ id: 'c', account_id: null, is_initial: 1 }),
    device.event('transaction', 'CREATE', transfer),
  )
  const [wallet, bank] = device.accounts.map(({ id }) => id)
  const { pages, rows } = await download('financial-checkpoint', () => device.push(create()))
  // Five rows in pages of two make three pages. The record created after each page does not slip
  // in, and both legs of the transfer stand as rows of their own.
  expect(rows.map(({ id }) => id)).toEqual(['a', 'b', 'c', ...transfer.related_ids!].sort())
  // The effects are minor units written as text: an income of 3.00 gives '300', an expense of
  // 12.50 gives '-1250'. A record without an account moves nothing and keeps an empty object.
  expect(Object.fromEntries(rows.map(({ id, posting_effects }) => [id, posting_effects]))).toEqual({
    a: { [wallet!]: '300' },
    b: { [wallet!]: '-1250' },
    c: {},
    [transfer.related_ids![0]!]: { [wallet!]: '-1250' },
    [transfer.related_ids![1]!]: { [bank!]: '1250' },
  })
  expect(rows.find(({ id }) => id === 'c')).toMatchObject({ is_initial: 1, category_id: null, version: 1 })
  expect(pages[0].accounts.map(({ initial_balance_minor }: any) => initial_balance_minor)).toEqual([0, 0, 0])
  expect(pages[0].budget_config).toMatchObject({ version: 1, budgets: [], adjustments: [] })
  for (const page of pages) {
    const { snapshot_id, seq, total, checkpoint_validator } = page
    expect({ snapshot_id, seq, total, checkpoint_validator }).toEqual({
      snapshot_id: pages[0].snapshot_id,
      seq: pages[0].seq,
      total: 5,
      checkpoint_validator: expect.stringMatching(/^"fm1-[0-9a-f]{64}"$/),
    })
  }
})

test('an unchanged checkpoint is not sent again, a changed one always is', async () => {
  const path = `/api/sync/financial-checkpoint?book_id=${device.bookId}`
  const first = (await device.person.get(path)).body.data
  const ifUnchanged = { 'if-none-match': first.checkpoint_validator }
  expect((await device.person.get(path, ifUnchanged)).status).toBe(304)
  // Without the header the same state is sent in full, as a new download with an id of its own.
  expect((await device.person.get(path)).body.data.snapshot_id).not.toBe(first.snapshot_id)

  // Nothing but a name has changed, and still the device waits for a checkpoint of that sequence.
  const [food] = (await device.person.get(`/api/categories?book_id=${device.bookId}`)).body
  const rename = { id: food.id, data: { name: '吃饭' }, base: { name: '餐饮' } }
  await device.push(device.event('category', 'UPDATE', rename))
  // The header is the old one, but the renaming has raised the sequence by one, so a body comes
  // instead of a 304.
  expect((await device.person.get(path, ifUnchanged)).body.data.seq).toBe(first.seq + 1)
})

// The last of these is readable JSON that names a sequence and nothing else, so being decodable is
// not enough for a cursor.
test.each(['x', 'bnVsbA', Buffer.from('{"seq":9e9}').toString('base64url')])(
  'the cursor %s asks for a new download',
  async (cursor) => {
    const { status } = await device.person.get(
      `/api/sync/bootstrap?book_id=${device.bookId}&cursor=${cursor}`,
    )
    expect(status).toBe(400)
  },
)

test('the feed is read in pages that each say how far they reach', async () => {
  const begin = await device.latestSeq()
  await device.push(...[1, 2, 3].map(() => create()))
  const page = async (since: number) =>
    (await device.person.get(`/api/sync/delta?book_id=${device.bookId}&since_seq=${since}&limit=2`)).body.data
  const end = begin + 3
  // `latest_seq` says how far the page reaches, not how far the book does: two of the three
  // changes end at `end - 1`, from where the next page goes on.
  expect(await page(begin)).toMatchObject({ latest_seq: end - 1, has_more: true })
  expect(await page(end - 1)).toMatchObject({ latest_seq: end, has_more: false, changes: [{ seq: end }] })
  expect(await page(end)).toMatchObject({
    book_id: device.bookId,
    changes: [],
    latest_seq: end,
    has_more: false,
  })

  const transfer = device.transfer()
  await device.push(create(), device.event('transaction', 'CREATE', transfer))
  // The limit of two would cut the transfer after its first leg. The page stops before it instead,
  // and the next one brings both legs together.
  expect((await page(end)).changes).toHaveLength(1)
  expect((await page(end + 1)).changes.map(({ entity_id }: any) => entity_id)).toEqual(transfer.related_ids)
})

test('a recovery snapshot answers for every record it is asked about', async () => {
  const transfer = device.transfer()
  await device.push(create({ id: 'kept' }), create({ id: 'gone' }), remove('gone'))
  // Naming one id deletes the whole transfer. Its batch counts as used even so, which `available:
  // false` shows below.
  await device.push(device.event('transaction', 'CREATE', transfer), remove(transfer.id))
  const { body } = await device.person.post('/api/sync/recovery-snapshot', {
    book_id: device.bookId,
    transaction_ids: ['never', 'kept', 'gone', 'kept'],
    batch_ids: [transfer.batch_id, 'free'],
  })
  // 'kept' was asked about twice and is answered once. The batch checks come sorted by id, so the
  // expected ones are sorted the same way, whatever batch id the transfer got.
  expect(body.data).toMatchObject({
    book: { id: device.bookId, currency: 'CNY', name: '我的账本' },
    capabilities: { view: true, add: true, edit: true, delete: true },
    missing_ids: ['never'],
    latest_seq: await device.latestSeq(),
    batch_checks: [
      { id: transfer.batch_id, available: false },
      { id: 'free', available: true },
    ].sort((a, b) => (a.id! < b.id! ? -1 : 1)),
  })
  // The deleted record is not missing: it comes with its mark, and the deletion has raised its
  // version to 2.
  expect(body.data.transactions.map(({ id, is_deleted, version }: any) => [id, is_deleted, version])).toEqual(
    [
      ['gone', 1, 2],
      ['kept', undefined, 1],
    ],
  )
  expect([body.data.accounts.length, body.data.categories.length]).toEqual([3, 39])
})
