import { expect, test } from 'vitest'
import type { TransactionRow } from '@/ledger/types'
import { openDevice } from '../testing/device'
import { inGb18030 } from '../testing/gb18030'
import { startHousehold, type Person } from '../testing/household'

const household = await startHousehold()

async function upload({ token, bookId }: Person, content: string | Uint8Array<ArrayBuffer>) {
  const body = new FormData()
  body.set('file', new Blob([content]), '账单.csv')
  const reply = await fetch(`${household.address()}/api/import/csv-upload?book_id=${bookId}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}` },
    body,
  })
  return { status: reply.status, ...(await reply.json()) }
}

async function recordsOf(person: Person): Promise<TransactionRow[]> {
  const changes = await (await openDevice(person)).pull()
  const records = changes.filter(({ entity_type }) => entity_type === 'transaction')
  const latest = new Map(records.map((change) => [change.entity_id, change]))
  return [...latest.values()].filter(({ action }) => action !== 'DELETE').map(({ payload }) => payload)
}

const EXPORTED = `日期,收支类型,分类,金额,账户,备注
2026-05-01,支出,餐饮,"¥1,234.50",微信,生日宴
2026-05-02,收入,工资,8000,招商银行,五月工资
2026-05-03,转账,,500,微信,还款`

const PAID = `某支付 账单明细
起始时间：2026-05-01,,,,
,,,,
交易时间,交易对方,商品,收/支,金额（元）,支付方式,当前状态
2026-05-04 08:05:06,"星巴克 ""金融街店""",拿铁,支出,￥32.00,零钱,支付成功
2026/5/4 8:05,张三,/,收入,5,/,已存入零钱
2026-05-04 09:00:00,零钱提现,/,/,100.00,招商银行
2026-05-04 09:30:00,会员店,赠饮,支出,0.00,/`

test.each([
  [
    'our own export',
    EXPORTED,
    { total_parsed: 2, inserted_count: 2, total_income: '8000.00', total_expense: '1234.50' },
    [
      ['2026-05-01', undefined, '1234.50', '餐饮', '微信', '生日宴'],
      ['2026-05-02', undefined, '8000.00', '工资', undefined, '五月工资'],
    ],
  ],
  [
    'a payment app',
    PAID,
    {
      total_parsed: 2,
      inserted_count: 2,
      message: '导入完成，新增 2 笔账单；另有 2 行不是收入或支出，没有导入',
    },
    [
      ['2026-05-04', '08:05:06', '32.00', '餐饮', '微信', '星巴克 "金融街店" 拿铁'],
      ['2026-05-04', '08:05:00', '5.00', '其他', '微信', '张三'],
    ],
  ],
  [
    'another payment app',
    `交易时间,交易对方,商品说明,收/支,金额,收/付款方式,备注
2026-05-06 12:00:00,面馆,牛肉面,支出,28.00,现金,
2026-05-07 12:00:00,余额宝,收益发放,不计收支,0.35,余额宝,`,
    { total_parsed: 1, inserted_count: 1 },
    [['2026-05-06', '12:00:00', '28.00', '餐饮', '现金', '面馆 牛肉面']],
  ],
  [
    'an old spreadsheet',
    inGb18030('日期,收支类型,金额,备注\n2026-05-05,支出,9,馒头'),
    { total_parsed: 1, inserted_count: 1 },
    [['2026-05-05', undefined, '9.00', '餐饮', undefined, '馒头']],
  ],
  [
    'a bank with a column for each direction',
    `户名：张三,,,
交易日期,交易时间,收入金额,支出金额(人民币元),余额,摘要,对方户名
20260508,080506,,"3,500.00",8.00,转账,王芳 房租
20260509,090000,"12,800.00",,9.00,代发工资,
20260510,100000,,"2,000.00",7.00,信用卡还款,
合计,,"12,800.00","5,500.00",,,`,
    { total_parsed: 2, inserted_count: 2, total_income: '12800.00', total_expense: '3500.00' },
    [
      ['2026-05-08', '08:05:06', '3500.00', '住房', undefined, '王芳 房租'],
      ['2026-05-09', '09:00:00', '12800.00', '工资', undefined, '代发工资'],
    ],
  ],
  [
    'a bank that writes signs',
    `交易日期,交易金额,余额,交易摘要,对方户名
2026-05-11,-32.00,1.00,消费,财付通-瑞幸咖啡
2026-05-12,+0.87,2.00,结息,
2026-05-13,+500.00,3.00,快捷支付,微信零钱提现`,
    { total_parsed: 2, total_income: '0.87', total_expense: '32.00' },
    [
      ['2026-05-11', undefined, '32.00', '餐饮', undefined, '财付通-瑞幸咖啡'],
      ['2026-05-12', undefined, '0.87', '理财', undefined, '结息'],
    ],
  ],
  [
    'a credit card, where a minus gives back',
    `交易日,记账日,交易摘要,人民币金额
2026/05/14,2026/05/15,支付宝-滴滴出行,18.50
2026/05/15,2026/05/16,自动还款,-3200.00
2026/05/16,2026/05/17,退货 某旗舰店,-99.00`,
    { total_parsed: 2, total_income: '99.00', total_expense: '18.50' },
    [
      ['2026-05-14', undefined, '18.50', '交通', undefined, '支付宝-滴滴出行'],
      ['2026-05-16', undefined, '99.00', '其他', undefined, '退货 某旗舰店'],
    ],
  ],
])('the bills of %s come into the book, once', async (_, file, result, records) => {
  const person = await household.register()
  expect(await upload(person, file)).toMatchObject({ status: 200, skipped_count: 0, ...result })
  const booked = await recordsOf(person)
  expect(
    booked.map((row) => [
      row.trans_date,
      row.trans_time,
      row.amount,
      row.category_name,
      row.account_name,
      row.notes,
    ]),
  ).toEqual(records)

  const again = { inserted_count: 0, skipped_count: records.length, total_parsed: records.length }
  expect(await upload(person, file)).toMatchObject(again)
  expect(await recordsOf(person)).toEqual(booked)
})

const lines = (...bills: string[]) => ['日期,收支类型,金额,备注', ...bills].join('\n')
const COFFEE = '2026-05-01,支出,12.50,早餐'

test('each record answers for one line, whatever became of it since', async () => {
  const person = await household.register()
  const device = await openDevice(person)
  // Typed by hand before the import, on a keyboard that ends each word with a space.
  await device.push(device.event('transaction', 'CREATE', device.record({ notes: '早餐 ' })))
  expect(await upload(person, lines(COFFEE, COFFEE))).toMatchObject({ inserted_count: 1, skipped_count: 1 })

  const imported = (await recordsOf(person)).find(({ source_type }) => source_type === 'CSV_IMPORT')!
  await device.push(device.event('transaction', 'UPDATE', { id: imported.id, version: 1, notes: '拿铁' }))
  expect(await upload(person, lines(COFFEE, COFFEE))).toMatchObject({ inserted_count: 0 })
  expect(await upload(person, lines(COFFEE, COFFEE, COFFEE))).toMatchObject({ inserted_count: 1 })

  await device.push(device.event('transaction', 'DELETE', { id: imported.id }))
  expect(await upload(person, lines(COFFEE, COFFEE, COFFEE))).toMatchObject({ inserted_count: 1 })
})

test('who has typed in other words what a bank tells hears of it', async () => {
  const person = await household.register()
  const device = await openDevice(person)
  await device.push(device.event('transaction', 'CREATE', device.record({ notes: '早餐' })))
  const bills = lines(
    '2026-05-01,支出,12.50,瑞幸咖啡',
    '2026-05-01,收入,12.50,退款',
    '2026-05-02,支出,12.50,午饭',
  )
  const { message } = await upload(person, bills)
  expect(message).toContain('新增 3 笔账单；其中 1 笔与原有的账同一天、同样金额')
  expect((await upload(person, bills)).message).toBe('没有新的账单')
})

test.each([
  [lines(COFFEE, '2026-02-30,支出,5,'), '第 3 行：请选择真实的日历日期'],
  [lines(COFFEE, '', '五月一日,支出,5,'), '第 4 行：日期无法识别'],
  [lines(COFFEE, '2026-05-01,支出,"12,5",'), '第 3 行：金额必须为有限正数'],
  [lines(COFFEE, '2026-05-01,支出,1.005,'), '第 3 行：金额最多支持 2 位小数'],
  [lines(COFFEE, `2026-05-01,支出,5,${'x'.repeat(2 ** 20)}`), '第 3 行：内容过大'],
  [lines(COFFEE, '2026-05-01,支出,5,"早餐'), 'CSV 引号没有闭合'],
  ['日期,金额\n2026-05-01,5', '没有找到「收支类型」一列'],
  ['日期,备注\n2026-05-01,早餐', '没有找到「金额」一列'],
  ['金额,备注\n5,早餐', '没有找到「日期」一列'],
  ['早餐,5', '没有找到表头'],
  [Buffer.from([0xff, 0xfe, 0x00, 0xff]), '文件的编码无法识别'],
  [lines(...Array<string>(5001).fill(COFFEE)), '一次最多导入 5000 行'],
  ['x'.repeat(5 * 2 ** 20 + 1), '文件超过 5 MiB'],
])('a file that can not be read as a whole changes nothing (%#)', async (file, sentence) => {
  const person = await household.register()
  const { detail } = await upload(person, file)
  expect(detail).toContain(sentence)
  expect(await recordsOf(person)).toEqual([])
})

test('the largest file is booked once, though it was sent twice, and reaches the balances', async () => {
  const person = await household.register()
  const bill = '2026-05-01,支出,微信,1'
  const file = ['日期,收支类型,账户,金额', ...Array<string>(5000).fill(bill)].join('\r\n')
  const [one, other] = await Promise.all([upload(person, file), upload(person, file)])
  expect(one.total_expense).toBe('5000.00')
  expect(one.inserted_count + other.inserted_count).toBe(5000)
  expect(await (await openDevice(person)).balances()).toEqual([-5000, 0, 0])
})

test('the sample comes in once, in any currency', async () => {
  const person = await household.register()
  const { body: yen } = await person.post('/api/books', { name: '东京', currency: 'JPY' })
  const sample = async () => (await person.post(`/api/import/workspace-sample?book_id=${yen.id}`)).body
  expect(await sample()).toMatchObject({ inserted_count: 12, total_income: '9566' })
  expect(await sample()).toMatchObject({ inserted_count: 0, skipped_count: 12 })
})
