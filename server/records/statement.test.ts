import { expect, test } from 'vitest'
import { finishNow } from '@/base/slices'
import { openJournal } from '../journal/journal'
import { bookWith } from '../testing/book-with'
import { openDevice } from '../testing/device'
import { startHousehold, type Person } from '../testing/household'
import { writeStatement } from './statement'

const household = await startHousehold()

async function download(person: Person, bookId: string, from = '2026-05-01', to = '2026-05-31') {
  const query = `start_date=${from}&end_date=${to}&book_id=${bookId}`
  const { status, headers, body } = await person.get(`/api/transactions/export/csv?${query}`)
  return { status, text: body, count: headers.get('x-export-count') }
}

async function upload({ token }: Person, bookId: string, csv: string) {
  const body = new FormData()
  body.set('file', new Blob([csv]), '账单.csv')
  const reply = await fetch(`${household.address()}/api/import/csv-upload?book_id=${bookId}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}` },
    body,
  })
  return reply.json()
}

const NOTES = [
  '=HYPERLINK("http://x","点我")',
  "'=1+1",
  '@妈妈',
  '-5',
  '+加菜',
  '火锅, "微辣"\n和奶茶',
  '',
  '\t=1+1',
  '\n=1+1',
  " '=1+1",
  '＝1+1',
  '/',
  "'/",
  '早餐/午餐',
]

test('a statement can be opened in a spreadsheet, and read back to the letter', async () => {
  const person = await household.register()
  const device = await openDevice(person)
  const records = NOTES.map((notes, index) => device.record({ notes, trans_date: `2026-05-${index + 10}` }))
  const outside = [device.record({ trans_date: '2026-06-01' }), device.record({ is_initial: 1 })]
  const sent = [...records, ...outside, device.transfer({ trans_date: '2026-05-30', notes: '还款' })]
  await device.push(...sent.map((row) => device.event('transaction', 'CREATE', row)))

  const { text, count } = await download(person, device.bookId)
  expect(count).toBe('15')
  const [first, second] = device.accounts.map(({ name }) => name)
  expect(text.split('\r\n')).toEqual([
    '日期,收支类型,分类,金额,账户,备注',
    `2026-05-10,支出,,12.50,${first},"'=HYPERLINK(""http://x"",""点我"")"`,
    `2026-05-11,支出,,12.50,${first},''=1+1`,
    `2026-05-12,支出,,12.50,${first},'@妈妈`,
    `2026-05-13,支出,,12.50,${first},-5`,
    `2026-05-14,支出,,12.50,${first},'+加菜`,
    `2026-05-15,支出,,12.50,${first},"火锅, ""微辣""\n和奶茶"`,
    `2026-05-16,支出,,12.50,${first},`,
    `2026-05-17,支出,,12.50,${first},'\t=1+1`,
    `2026-05-18,支出,,12.50,${first},"'\n=1+1"`,
    `2026-05-19,支出,,12.50,${first},' '=1+1`,
    `2026-05-20,支出,,12.50,${first},'＝1+1`,
    `2026-05-21,支出,,12.50,${first},'/`,
    `2026-05-22,支出,,12.50,${first},''/`,
    `2026-05-23,支出,,12.50,${first},早餐/午餐`,
    `2026-05-30,转账,,12.50,${first} → ${second},还款`,
    '',
  ])

  const { text: years } = await download(person, device.bookId, '2020-01-01', '2027-12-31')
  expect(years).toBe(`${text}2026-06-01,支出,,12.50,${first},早餐\r\n`)

  // The book knows them all.
  expect(await upload(person, device.bookId, text)).toMatchObject({ inserted_count: 0, skipped_count: 14 })
  const { body: other } = await person.post('/api/books', { name: '旅行' })
  expect(await upload(person, other.id, text)).toMatchObject({ inserted_count: 14 })
  const copy = (await (await openDevice(person, other.id)).pull()).filter(
    (row) => row.entity_type === 'transaction',
  )
  expect(copy.map(({ payload }) => payload.notes)).toEqual(NOTES)
})

test('a time without records gives an empty statement, an impossible one none', async () => {
  const person = await household.register()
  expect(await download(person, person.bookId)).toEqual({ status: 200, text: '', count: '0' })
  expect(await download(person, person.bookId, '2026-02-30')).toMatchObject({ status: 422 })
  expect(await download(person, person.bookId, '2026-05-01', '昨天')).toMatchObject({ status: 422 })
})

test('others write on while a month is exported, and what they move stands in it once', () => {
  const { database, book } = bookWith('CNY', [
    ['2026-05-01', '', '5'],
    ['2026-05-02', '', '6'],
    ['2026-05-03', '', '7'],
  ])
  const journal = openJournal(database, book)
  const [first, , last] = journal.listDays('2026-05-01', '2026-05-31')
  const writing = writeStatement(database, book, { start_date: '2026-05-01', end_date: '2026-05-31' })
  writing.next()
  journal.write('transaction', 'UPDATE', { ...first!, trans_date: '2026-05-04', version: 2 })
  writing.next()
  journal.write('transaction', 'UPDATE', { ...last!, trans_date: '2026-05-01', version: 2 })
  expect(finishNow(writing).csv.match(/\d\.00/g)).toEqual(['5.00', '6.00', '7.00'])
})
