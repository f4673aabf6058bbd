import { expect, test, vi } from 'vitest'
import type { RecurringBill } from '@/protocol/recurring-bills'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'

const BILLS = '/api/v1/subscriptions'
const household = await startHousehold()

/** Someone on the 24th of May with these expenses: `MM-DD amount notes`, in cents. */
async function openBook(...lines: string[]) {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-05-24T12:00:00+08:00') })
  const person = await household.register()
  const device = await openDevice(person)
  const record = (...added: string[]) =>
    device.push(
      ...added.map((line) => {
        const [day, amount, notes] = line.split(' ')
        const fields = { trans_date: `2027-${day}`, amount_minor: Number(amount), notes }
        return device.event('transaction', 'CREATE', device.record(fields))
      }),
    )
  await record(...lines)
  const at = (path = '') => `${BILLS}${path}?book_id=${person.bookId}`
  return {
    person,
    record,
    at,
    detect: () => person.post(at('/ai-detect'), { book_id: person.bookId }),
    list: async (): Promise<RecurringBill[]> => (await person.get(at())).body.items,
    add: (bill: object) =>
      person.post(at(), {
        book_id: person.bookId,
        merchant_name: '宽带',
        amount: 99,
        cadence: 'MONTHLY',
        ...bill,
      }),
  }
}

const BROADBAND = ['03-08 9900 宽带', '04-08 9900 宽带', '05-08 9900 宽带']

test('a bill is found among the records, paused, resumed and changed', async () => {
  const { person, at, detect, list } = await openBook(...BROADBAND, '05-09 1500 早餐')
  const { body } = await detect()
  expect(body).toEqual({
    items: [
      {
        id: expect.any(String),
        version: 1,
        merchant_name: '宽带',
        amount_median: 99,
        cadence: 'MONTHLY',
        next_window: { start: '2027-06-08', end: '2027-06-13' },
        state: 'ACTIVE',
        created_by_ai: true,
      },
    ],
    quota: { monthly_limit: 5, used_this_month: 1, remaining: 4 },
  })
  expect((await detect()).body.items).toEqual(body.items)

  const path = at(`/${body.items[0].id}`)
  const pause = () => person.patch(path, { action: 'pause', version: 1 })
  expect((await pause()).body.data).toMatchObject({ state: 'PAUSED', version: 2 })
  expect((await pause()).status).toBe(409)
  vi.setSystemTime(new Date('2027-08-20T12:00:00+08:00'))
  expect((await person.patch(path, { action: 'resume', version: 2 })).body.data).toMatchObject({
    state: 'CONFIRMED',
    version: 3,
    next_window: { start: '2027-09-08' },
  })
  const window = { start: '2027-09-01', end: '2027-09-01' }
  const details = { merchant_name: '家里的网', cadence: 'QUARTERLY', next_window: window }
  const { data } = (await person.patch(path, { ...details, amount: 129.5 })).body
  expect(data).toMatchObject({ ...details, amount_median: 129.5, version: 4 })
  expect(await list()).toEqual([data])
})

test('a bill moves on when its charge is recorded, whenever and however it is called', async () => {
  const { record, add, detect, list } = await openBook(...BROADBAND, '05-20 1200 iCloud 50G')
  await detect()
  const due = { start: '2027-05-22', end: '2027-05-22' }
  await add({ merchant_name: 'iCloud+', amount: 12, next_window: due })
  await add({ merchant_name: '健身房', amount: 200, next_window: due })
  const starts = async () =>
    Object.fromEntries((await list()).map((bill) => [bill.merchant_name, bill.next_window!.start]))
  expect(await starts()).toEqual({ 宽带: '2027-06-08', 'iCloud+': '2027-06-22', 健身房: '2027-05-22' })

  // One month is not recorded at all, and a visit to the gym is no card for it.
  vi.setSystemTime(new Date('2027-07-12T12:00:00+08:00'))
  await record('07-11 10500 中国电信宽带', '06-21 3000 健身房')
  expect(await starts()).toEqual({ 宽带: '2027-08-08', 'iCloud+': '2027-06-22', 健身房: '2027-05-22' })
})

test('a bill that has risen is the same one, and what is charged beside it another', async () => {
  const { person, at, record, detect } = await openBook(...BROADBAND)
  const [{ id }] = (await detect()).body.items
  await person.patch(at(`/${id}`), { merchant_name: '家里的网' })
  vi.setSystemTime(new Date('2027-08-10T12:00:00+08:00'))
  await record(...['06', '07', '08'].flatMap((month) => [`${month}-08 13900 宽带`, `${month}-09 30000 宽带`]))
  expect((await detect()).body.items).toMatchObject([
    { amount_median: 300, next_window: { start: '2027-09-09' } },
    { id, merchant_name: '家里的网', amount_median: 139, next_window: { start: '2027-09-08' }, version: 3 },
  ])
})

test('what was deleted is never proposed again, at no price', async () => {
  const { person, at, detect, list, record } = await openBook(...BROADBAND)
  const [bill] = (await detect()).body.items
  const remove = () => person.delete(at(`/${bill.id}`))
  expect((await remove()).status).toBe(200)
  // The answer may have been lost.
  expect((await remove()).status).toBe(200)
  // Somebody else still has it on their page.
  expect((await person.patch(at(`/${bill.id}`), { amount: 120 })).status).toBe(404)
  await record('03-15 19900 宽带 提速', '04-15 19900 宽带 提速', '05-15 19900 宽带 提速')
  expect((await detect()).body.items).toEqual([])
  expect(await list()).toEqual([])
})

test('five detections are enough for a month, also when they come at once', async () => {
  const { person, at, detect } = await openBook(...BROADBAND)
  const replies = await Promise.all(Array.from({ length: 7 }, detect))
  expect(replies.map(({ status }) => status).sort()).toEqual([200, 200, 200, 200, 200, 429, 429])
  expect(replies.find(({ status }) => status === 429)!.body.detail).toContain('每月限 5 次')
  const quota = async () => (await person.get(at('/quota'))).body
  expect(await quota()).toEqual({ monthly_limit: 5, used_this_month: 5, remaining: 0 })

  // A month of the household ends at midnight in UTC+8.
  vi.setSystemTime(new Date('2027-05-31T16:00:00Z'))
  expect(await quota()).toMatchObject({ remaining: 5 })
  expect((await detect()).body.items).toHaveLength(1)
})

test.each([
  [{ merchant_name: ' ' }, '请输入商户或周期项目名称'],
  [{ amount: 0 }, '请输入有效的金额'],
  [{ amount: 1.234 }, '金额最多支持 2 位小数'],
  [{ cadence: 'SOMETIMES' }, '请选择扣费周期'],
  [{ next_window: { start: '2027-02-30', end: '2027-02-30' } }, '请选择真实的日历日期'],
])('%j is refused', async (bill, detail) => {
  const { add, list } = await openBook()
  expect((await add(bill)).body).toEqual({ detail })
  expect(await list()).toEqual([])
})
