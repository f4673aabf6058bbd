import { readFileSync } from 'node:fs'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { TransactionRow } from '@/ledger/types'
import { openDatabase } from '../../database/database'
import { openDevice } from '../../testing/device'
import { startFakeModel } from '../../testing/fake-model'
import { startHousehold, type Person } from '../../testing/household'
import { keepRoutes } from '../model/model-routes'
import { addProvider } from '../model/providers'

vi.setConfig({ testTimeout: 60_000 })

const household = await startHousehold()
const picture = (name: string) => readFileSync(new URL(`../../pictures/testing/${name}`, import.meta.url))
const RECEIPT = picture('receipt.png')
const PAYMENTS = picture('payments.png')
/** So many signs that nobody would read them within minutes. */
const CROWDED = picture('crowded.png')

async function upload({ token, bookId }: Person, ...pictures: Buffer[]): Promise<string[]> {
  const body = new FormData()
  for (const content of pictures) body.append('files', new Blob([new Uint8Array(content)]), 'picture.png')
  body.set('book_id', bookId)
  const headers = { authorization: `Bearer ${token}` }
  const reply = await fetch(`${household.address()}/api/v1/attachments`, { method: 'POST', headers, body })
  const { items } = await reply.json()
  return items.map(({ attachment_id }: { attachment_id: string }) => attachment_id)
}

async function request(person: Person, kind: 'receipt' | 'import', ...pictures: Buffer[]) {
  const attachment_ids = await upload(person, ...pictures)
  return person.post(`/api/v1/ai/${kind}-jobs`, { book_id: person.bookId, attachment_ids })
}

async function follow(person: Person, jobId: string) {
  for (;;) {
    const { body } = await person.get(`/api/v1/ai/jobs/${jobId}`)
    if (!['QUEUED', 'RUNNING'].includes(body.state)) return body
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
}

async function listRecords(person: Person): Promise<TransactionRow[]> {
  const changes = await (await openDevice(person)).pull()
  return changes.filter(({ entity_type }) => entity_type === 'transaction').map(({ payload }) => payload)
}

test('a receipt is read, also over a restart, and booked once with its photo', async () => {
  const person = await household.register()
  const { body: job } = await request(person, 'receipt', RECEIPT)
  expect((await person.get(`/api/v1/ai/receipts/${job.receipt_id}`)).status).toBe(409)
  await household.restart()
  expect((await request(person, 'receipt', RECEIPT)).body).toEqual(job)
  expect(await follow(person, job.job_id)).toMatchObject({ state: 'SUCCEEDED', receipt_id: job.receipt_id })
  expect((await request(person, 'receipt', RECEIPT)).body).toEqual(job)

  const path = `/api/v1/ai/receipts/${job.receipt_id}`
  const { body: draft } = await person.get(path)
  expect(draft).toMatchObject({
    version: 1,
    merchant_name: '永旺超市',
    occurred_at_local: '2026-12-30 18:22',
    amounts: { paid_total: '26.37' },
    items: [
      { raw_name: '纯牛奶', final_amount: '13.00', included: true },
      { raw_name: '全麦面包', final_amount: '13.37', included: true },
    ],
  })

  const [milk, bread] = draft.items.map(({ receipt_item_id }: { receipt_item_id: string }) => ({
    receipt_item_id,
  }))
  const items = [{ ...milk, final_amount: '13' }, bread]
  const patch = { version: 1, merchant_name: '永旺', paid_total: '26.37', item_updates: items }
  expect((await person.patch(path, patch)).body).toMatchObject({
    version: 2,
    items: [{}, { final_amount: null }],
  })
  expect((await person.patch(path, patch)).body.version).toBe(2)
  expect((await person.patch(path, { ...patch, merchant_name: '永辉' })).status).toBe(409)

  const commit = (more: object) =>
    person.post(`${path}/commit`, {
      version: 2,
      mode: 'SPLIT_DETAILS',
      items,
      confirmed_paid_total: '26.37',
      ...more,
    })
  expect(await commit({})).toMatchObject({ status: 422, body: { detail: '请填写「全麦面包」的金额' } })
  expect(await commit({ items: [items[0], { ...bread, final_amount: 10 }] })).toMatchObject({
    status: 422,
    body: { detail: expect.stringMatching(/23\.00.*26\.37/) },
  })
  expect(await commit({ mode: 'SUMMARY', confirmed_paid_total: undefined })).toMatchObject({
    status: 422,
    body: { detail: '请填写实付总额' },
  })
  expect(await listRecords(person)).toEqual([])

  const whole = { items: [items[0], { ...bread, final_amount: '13.37' }], tag: ' 超市 ' }
  const committed = await commit(whole)
  expect(committed.body.transaction_ids).toHaveLength(2)
  expect((await commit({ mode: 'SUMMARY' })).body).toEqual(committed.body)
  const records = await listRecords(person)
  expect(records).toMatchObject([
    { amount_minor: 1300, notes: '永旺 纯牛奶', trans_date: '2026-12-30', tags: ['超市'], ...milk },
    { amount_minor: 1337, notes: '永旺 全麦面包', type: 'EXPENSE' },
  ])
  const [photo] = JSON.parse(records[0]!.images!)
  expect(photo).toContain('/by-hash/')
  expect((await person.get(photo)).status).toBe(200)
})

test('a photo is read though the phone lay on its side, and not quite straight', async () => {
  const person = await household.register()
  const { body: job } = await request(person, 'receipt', picture('lying.jpg'))
  await follow(person, job.job_id)
  expect((await person.get(`/api/v1/ai/receipts/${job.receipt_id}`)).body).toMatchObject({
    merchant_name: '永旺超市',
    amounts: { paid_total: '26.37' },
    items: [{ final_amount: '13.00' }, { final_amount: '13.37' }],
  })
})

test('payments are booked from a screenshot, which knows them the next time', async () => {
  const person = await household.register()
  const { bookId: book_id } = person
  const readBatch = async () => {
    const { body: job } = await request(person, 'import', PAYMENTS)
    await follow(person, job.job_id)
    return (await person.get(`/api/v1/import-batches/${job.batch_id}?book_id=${book_id}`)).body
  }
  const batch = await readBatch()
  expect(batch.candidates).toMatchObject([
    {
      state: 'NEW',
      merchant: '滴滴出行',
      occurred_at_local: '2026-12-30 09:05',
      kind: 'EXPENSE',
      amount: '18.60',
    },
    {
      state: 'NEW',
      merchant: '张三',
      occurred_at_local: '2026-12-29 20:10',
      kind: 'INCOME',
      amount: '88.00',
    },
    { state: 'REJECTED', merchant: '零钱提现', kind: null, amount: '500.00' },
  ])

  const [ride, gift, move] = batch.candidates.map(({ id }: { id: string }) => ({
    candidate_id: id,
    included: true,
  }))
  const commit = (...items: object[]) =>
    person.post(`/api/v1/import-batches/${batch.id}/commit`, { version: 1, items })
  expect((await commit(ride, move)).status).toBe(422)
  expect(await listRecords(person)).toEqual([])
  const committed = await commit(ride)
  expect((await commit(ride, gift)).body).toEqual(committed.body)
  const [record] = await listRecords(person)
  expect(record).toMatchObject({ amount_minor: 1860, notes: '滴滴出行', category_name: '交通' })

  await person.post('/api/v1/quick-record', { text: '12月29日收到红包 88 元', book_id })
  const states = (await readBatch()).candidates.map(({ state }: { state: string }) => state)
  expect(states).toEqual(['DUPLICATE_CONFIRMED', 'DUPLICATE_SUSPECTED', 'REJECTED'])
})

test('a picture that can not be read gets a sentence, and the next one is read', async () => {
  const [person, stranger] = [await household.register(), await household.register()]
  const blank = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAEAAAABAAQAAAACCEkxzAAAAEklEQVR42mP4DwUMo4xRBukMAOPT/hAC2mzjAAAAAElFTkSuQmCC',
    'base64',
  )
  const outcome = async (kind: 'receipt' | 'import', content: Buffer) => {
    const { state, error_code } = await follow(person, (await request(person, kind, content)).body.job_id)
    return [state, error_code]
  }
  const broken = ['FAILED', '有一张图片打不开或太大，请换一张再试']
  expect(await outcome('receipt', RECEIPT.subarray(0, 3_000))).toEqual(broken)
  expect(await outcome('import', RECEIPT.subarray(0, 8))).toEqual(broken)
  expect(await outcome('receipt', blank)).toEqual(['FAILED', expect.stringContaining('没有读到商品和金额')])
  expect(await outcome('import', blank)).toEqual(['FAILED', expect.stringContaining('没有找到账单流水')])
  expect(await outcome('receipt', RECEIPT)).toEqual(['SUCCEEDED', null])

  const attachment_ids = await upload(person, RECEIPT)
  const foreign = { book_id: stranger.bookId, attachment_ids }
  expect((await stranger.post('/api/v1/ai/receipt-jobs', foreign)).status).toBe(404)
})

test('what takes too long, or is cancelled, keeps nobody else waiting', async () => {
  const [person, next] = [await household.register(), await household.register()]
  const patience = new AbortController()
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(patience.signal)
  const { body: endless } = await request(person, 'receipt', CROWDED)
  patience.abort()
  expect(await follow(person, endless.job_id)).toMatchObject({
    state: 'FAILED',
    error_code: expect.stringContaining('太久'),
  })

  const { body: again } = await person.post(`/api/v1/ai/jobs/${endless.job_id}/retry`)
  const { body: waiting } = await request(next, 'receipt', RECEIPT)
  const { body: cancelled } = await person.post(`/api/v1/ai/jobs/${again.job_id}/cancel`)
  expect(cancelled.state).toBe('CANCELLED')
  expect((await follow(next, waiting.job_id)).state).toBe('SUCCEEDED')
})

test('one broken picture of several is named, and keeps none of the other screenshots from being read', async () => {
  const person = await household.register()
  const { body: job } = await request(person, 'import', PAYMENTS, broken(1))
  expect(await follow(person, job.job_id)).toMatchObject({
    state: 'SUCCEEDED',
    error_code: expect.stringContaining('第 2 张截图里没有读到'),
  })
  const { body: batch } = await person.get(`/api/v1/import-batches/${job.batch_id}`)
  expect(batch.candidates).toHaveLength(3)

  const { body: receipt } = await request(person, 'receipt', RECEIPT, broken(2))
  expect(await follow(person, receipt.job_id)).toMatchObject({
    state: 'FAILED',
    error_code: expect.stringContaining('打不开或太大，请换一张再试（第 2 张）'),
  })
})

const broken = (place: number) => Buffer.concat([RECEIPT.subarray(0, 8), Buffer.from([place])])

test('nobody has so much read that the others wait for days', async () => {
  const person = await household.register()
  const { body: first } = await request(person, 'import', CROWDED)
  const statuses: number[] = []
  for (let place = 0; place < 10; place++) {
    statuses.push((await request(person, 'import', broken(place))).status)
  }
  expect(statuses).toEqual([...Array(9).fill(200), 429])
  await person.post(`/api/v1/ai/jobs/${first.job_id}/cancel`)
  expect((await request(person, 'import', broken(9))).status).toBe(200)
})

test('what the server was stopped in twice may have stopped it, and waits for somebody to try again', async () => {
  const person = await household.register()
  const { body: job } = await request(person, 'receipt', RECEIPT)
  await household.restart()
  await household.restart()
  expect((await person.get(`/api/v1/ai/jobs/${job.job_id}`)).body).toMatchObject({
    state: 'FAILED',
    error_code: '这次没有识别成功，请重试',
  })
  const { body: again } = await person.post(`/api/v1/ai/jobs/${job.job_id}/retry`)
  expect((await follow(person, again.job_id)).state).toBe('SUCCEEDED')
})

/** Lets a model read one kind of pictures from now on. */
function routeTo(url: string, capability: string) {
  const database = openDatabase(household.dataFolder)
  const { id: provider_id } = addProvider(database, {
    name: 'sharp eyes',
    provider_type: 'anthropic',
    base_url: url,
    model: 'eyes',
    api_key: 'key',
    capabilities: [],
    enabled: true,
  })
  const route = { provider_id, model: 'eyes', priority: 100, timeout_ms: 45_000, max_attempts: 1 }
  keepRoutes(database, capability, { routes: [route] })
  database.close()
}

test('a picture leaves the house by a route of its own only, and the total proves what a model reads', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const fake = await startFakeModel()
  onTestFinished(fake.stop)
  await household.restart(undefined, { model: { url: fake.url, name: 'default' } })
  const person = await household.register()
  const readReceipt = async (...pictures: Buffer[]) => {
    const { body: job } = await request(person, 'receipt', ...pictures)
    await follow(person, job.job_id)
    return (await person.get(`/api/v1/ai/receipts/${job.receipt_id}`)).body
  }
  const pointsLeft = async () => (await person.get('/api/v1/ai/quota')).body.balance_points
  const before = await pointsLeft()
  expect((await readReceipt(RECEIPT)).merchant_name).toBe('永旺超市')
  expect(fake.requests).toEqual([])

  routeTo(fake.url, 'receipt_vision')
  fake.next({ says: '老王饭店\n2026-12-30 18:22\n面条 12.00\n茶 3.00\n合计 15.00' })
  expect(await readReceipt(picture('lying.jpg'))).toMatchObject({
    merchant_name: '老王饭店',
    amounts: { paid_total: '15.00' },
    items: [{ final_amount: '12.00' }, { final_amount: '3.00' }],
  })
  expect(fake.requests[0]!.body.messages[0].content[0].source.media_type).toBe('image/jpeg')
  const after = await pointsLeft()
  expect(after).toBeLessThan(before)

  // Of several receipts only one would be booked.
  for (const other of ['2026-12-31\n茶 15.00\n合计 15.00', '2026-12-30\n茶 3.00\n合计 3.00']) {
    fake.next({ says: '2026-12-30\n面条 15.00\n合计 15.00' }, { says: other })
    const { body: several } = await request(person, 'receipt', RECEIPT, picture('lying.jpg'))
    expect((await follow(person, several.job_id)).error_code).toContain('几张不同的小票')
  }

  for (const turn of [{ says: '老王饭店\n面条 12.00\n茶 8.00\n合计 15.00' }, { answers: 500 }]) {
    fake.next(turn)
    const another = await household.register()
    const { body: job } = await request(another, 'receipt', RECEIPT)
    await follow(another, job.job_id)
    const { body } = await another.get(`/api/v1/ai/receipts/${job.receipt_id}`)
    expect(body).toMatchObject({ merchant_name: '永旺超市', amounts: { paid_total: '26.37' } })
  }

  routeTo(fake.url, 'bill_screenshot_vision')
  fake.next({
    says: '滴滴出行 | 2026-12-30 09:05 | -18.60\n张三 | 2026-12-29 20:10 | +88.00\n零钱提现 | 2026-12-28 10:00 | 500.00',
  })
  const { body: job } = await request(person, 'import', PAYMENTS)
  await follow(person, job.job_id)
  const { body: batch } = await person.get(`/api/v1/import-batches/${job.batch_id}`)
  expect(batch.candidates).toMatchObject([
    { merchant: '滴滴出行', occurred_at_local: '2026-12-30 09:05', kind: 'EXPENSE', amount: '18.60' },
    { merchant: '张三', occurred_at_local: '2026-12-29 20:10', kind: 'INCOME', amount: '88.00' },
    { merchant: '零钱提现', state: 'REJECTED' },
  ])
})
