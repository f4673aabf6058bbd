import { expect, test } from 'vitest'
import { finishNow } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import { openDevice } from '../testing/device'
import { inGb18030 } from '../testing/gb18030'
import { startHousehold, type Person } from '../testing/household'
import { findKnown, type PlacedBill } from './match-records'

const household = await startHousehold()

async function upload(
  { token, bookId }: Person,
  content: string | Uint8Array<ArrayBuffer>,
  chosen?: number[],
) {
  const body = new FormData()
  body.set('file', new Blob([content]), '账单.csv')
  if (chosen) body.set('lines', chosen.join())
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
2026-05-02,支出,社交,60,微信,还款给小王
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
    { total_parsed: 3, inserted_count: 3, total_income: '8000.00', total_expense: '1294.50' },
    [
      ['2026-05-01', undefined, '1234.50', '餐饮', '微信', '生日宴'],
      ['2026-05-02', undefined, '8000.00', '工资', undefined, '五月工资'],
      ['2026-05-02', undefined, '60.00', '社交', '微信', '还款给小王'],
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
    'a list by hand, in which a minus gives back',
    `日期,类型,分类,金额,备注
2026-05-05,支出,购物,299,鞋子
2026-05-06,支出,餐饮,18,面条
2026-05-07,支出,购物,-299,鞋子退货
2026-05-08,收入,工资,8000,
2026-05-08,转账,,500,`,
    { total_parsed: 4, total_income: '8299.00', total_expense: '317.00' },
    [
      ['2026-05-05', undefined, '299.00', '购物', undefined, '鞋子'],
      ['2026-05-06', undefined, '18.00', '餐饮', undefined, '面条'],
      ['2026-05-07', undefined, '299.00', '其他', undefined, '鞋子退货'],
      ['2026-05-08', undefined, '8000.00', '工资', undefined, ''],
    ],
  ],
  [
    'a list by hand, in which every expense has a minus',
    `日期,收支类型,分类,金额,备注
2026-05-05,支出,购物,-299,鞋子
2026-05-08,收入,工资,8000,五月`,
    { total_parsed: 2, total_income: '8000.00', total_expense: '299.00' },
    [
      ['2026-05-05', undefined, '299.00', '购物', undefined, '鞋子'],
      ['2026-05-08', undefined, '8000.00', '工资', undefined, '五月'],
    ],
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
20260511,100000,,"5,000.00",2.00,跨行转账,张三
20260512,100000,,"5,200.00",2.00,贷款归还,张三
合计,,"12,800.00","15,700.00",,,`,
    { total_parsed: 3, inserted_count: 3, total_income: '12800.00', total_expense: '8700.00' },
    [
      ['2026-05-08', '08:05:06', '3500.00', '住房', undefined, '王芳 房租'],
      ['2026-05-09', '09:00:00', '12800.00', '工资', undefined, '代发工资'],
      ['2026-05-12', '10:00:00', '5200.00', '其他', undefined, '张三'],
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
  [
    'a credit card in a month without a purchase',
    `交易日,记账日,交易摘要,人民币金额
2026/05/15,2026/05/16,自动还款,-3200.00
2026/05/16,2026/05/17,退货 某旗舰店,-99.00`,
    { total_parsed: 1, total_income: '99.00' },
    [['2026-05-16', undefined, '99.00', '其他', undefined, '退货 某旗舰店']],
  ],
  [
    'a credit card, whose owner pays it back in many words',
    `某银行信用卡对账单
交易日,记账日,交易摘要,人民币金额
2026/05/14,2026/05/15,支付宝-滴滴出行,18.50
2026/05/14,2026/05/15,微信转账-张三,20.00
2026/05/15,2026/05/16,掌上生活还款,-2345.67
2026/05/15,2026/05/16,跨行转入还款,-100.00
2026/05/16,2026/05/17,会员立减,-3.00
人民币合计,,,38.50`,
    { total_parsed: 3, total_income: '3.00', total_expense: '38.50' },
    [
      ['2026-05-14', undefined, '18.50', '交通', undefined, '支付宝-滴滴出行'],
      ['2026-05-14', undefined, '20.00', '其他', undefined, '微信转账-张三'],
      ['2026-05-16', undefined, '3.00', '其他', undefined, '会员立减'],
    ],
  ],
  [
    'a credit card without signs, used abroad',
    `信用卡账单,2026年5月
交易日期,入账日期,交易描述,交易币种,交易金额,入账币种,入账金额
20260514,20260516,BOOKSTORE NEW YORK,USD,20.00,CNY,144.09
20260515,20260516,自动还款,CNY,3000.00,CNY,3000.00
20260516,20260517,退款 某旗舰店,CNY,99.00,CNY,99.00
20260516,20260517,HOTEL,USD,80.00,USD,80.00`,
    { total_parsed: 2, total_income: '99.00', total_expense: '144.09' },
    [
      ['2026-05-14', undefined, '144.09', '其他', undefined, 'BOOKSTORE NEW YORK'],
      ['2026-05-16', undefined, '99.00', '其他', undefined, '退款 某旗舰店'],
    ],
  ],
  [
    'a bank that books payments abroad, month by month',
    `交易日期,摘要,交易金额(支出),记账金额(支出),记账金额(收入),余额,对方户名
2026-05-03,消费,20.00,144.09,,9.00,COFFEE
2026-05-04,房贷还款,5200.00,5200.00,,8.00,
2026-05-05,信用卡还款,300.00,300.00,,8.00,
2026-05-31,本月合计,,5644.09,0.00,,`,
    { total_parsed: 2, total_expense: '5344.09' },
    [
      ['2026-05-03', undefined, '144.09', '餐饮', undefined, 'COFFEE'],
      ['2026-05-04', undefined, '5200.00', '住房', undefined, '房贷还款'],
    ],
  ],
  [
    'a credit card that tells what was settled, and what was owed before',
    `信用卡对账单
交易日,银行记账日,卡号后四位,交易描述,交易币种,交易金额,结算币种,结算金额
,,,上期账单金额,,,,5000.00
20260514,20260516,1234,TAXI,USD,20.00,CNY,144.09
20260516,20260517,1234,HOTEL,USD,80.00,USD,80.00`,
    { total_parsed: 1, total_income: '0.00', total_expense: '144.09' },
    [['2026-05-14', undefined, '144.09', '交通', undefined, 'TAXI']],
  ],
  [
    'a bank that takes something back',
    `记账日期,记账时间,交易名称,支出,收入,余额,对方账户名
2026-05-11,08:05:06,消费,58.00,,9.00,面馆
2026-05-12,08:05:06,消费,20.00,,8.00,地铁
2026-05-13,08:05:06,冲正,-58.00,,7.00,面馆
2026-05-14,08:05:06,信用卡还款,800.00,,6.00,`,
    { total_parsed: 3, total_income: '58.00', total_expense: '78.00' },
    [
      ['2026-05-11', '08:05:06', '58.00', '餐饮', undefined, '面馆'],
      ['2026-05-12', '08:05:06', '20.00', '交通', undefined, '地铁'],
      ['2026-05-13', '08:05:06', '58.00', '其他', undefined, '面馆'],
    ],
  ],
  [
    'a bank where somebody saves',
    `客户名称:张三
摘要,交易日期,交易金额,账户余额,交易地点/附言,对方账号与户名
消费,20260514,-45.50,9.00,支付宝-盒马鲜生,
朝朝宝,20260515,-1000.00,8.00,朝朝宝转入,
转存,20260516,-5000.00,7.00,定期存款,
结息,20260517,30.00,6.00,定期存款利息,
转账,20260518,5000.00,5.00,理财到期本息,
转账,20260518,35.20,5.00,理财到期收益,
转账存入,20260519,900.00,4.00,,6214831234561234/张三
转账支取,20260519,-900.00,4.00,非本人转账,6214831234565678/张三丰`,
    { total_parsed: 4, total_income: '65.20', total_expense: '945.50' },
    [
      ['2026-05-14', undefined, '45.50', '日用', undefined, '支付宝-盒马鲜生'],
      ['2026-05-17', undefined, '30.00', '理财', undefined, '定期存款利息'],
      ['2026-05-18', undefined, '35.20', '理财', undefined, '理财到期收益'],
      ['2026-05-19', undefined, '900.00', '其他', undefined, '非本人转账 6214831234565678/张三丰'],
    ],
  ],
  [
    'a payment app that tells what became of a trade',
    `交易时间,交易分类,交易对方,商品说明,收/支,金额,收/付款方式,交易状态,交易订单号
2026-05-06 12:00:00,餐饮美食,面馆,牛肉面,支出,28.00,现金,交易成功,1
2026-05-07 12:00:00,服饰装扮,鞋店,跑鞋,支出,399.00,现金,交易关闭,2
2026-05-07 13:00:00,信用借还,某银行,信用卡还款,支出,300.00,现金,还款成功,5
2026-05-08 12:00:00,退款,书店,退款-词典,不计收支,66.00,现金,退款成功,3_1
2026-05-09 12:00:00,退款,伞店,退款-雨伞,不计收支,35.00,现金,退款成功,4_1
2026-05-09 11:00:00,日用百货,伞店,雨伞,不计收支,35.00,现金,交易关闭,4`,
    { total_parsed: 4, total_income: '101.00', total_expense: '63.00' },
    [
      ['2026-05-06', '12:00:00', '28.00', '餐饮', '现金', '面馆 牛肉面'],
      ['2026-05-08', '12:00:00', '66.00', '其他', '现金', '书店 退款-词典'],
      ['2026-05-09', '12:00:00', '35.00', '其他', '现金', '伞店 退款-雨伞'],
      ['2026-05-09', '11:00:00', '35.00', '日用', '现金', '伞店 雨伞'],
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

test('an import that was deleted and in part repeated comes back whole, and once', async () => {
  const person = await household.register()
  const device = await openDevice(person)
  const noodles = '2026-05-02,支出,28,面条'
  await upload(person, lines(COFFEE, noodles))
  const first = await recordsOf(person)
  await device.push(...first.map(({ id }) => device.event('transaction', 'DELETE', { id })))
  expect(await upload(person, lines(COFFEE))).toMatchObject({ inserted_count: 1 })

  const restore = (what: string) => person.post(`/api/transactions/${what}?book_id=${person.bookId}`)
  expect((await restore(`restore/${first[0]!.id}`)).status).toBe(409)
  expect((await restore('restore-all')).body.message).toBe(
    '已恢复 1 笔流水；1 笔没有恢复，因为后来已经另行结清或重新导入',
  )
  expect((await recordsOf(person)).map(({ amount }) => amount).sort()).toEqual(['12.50', '28.00'])
})

test('what somebody has typed in other words is left out, and added when it was another payment', async () => {
  const person = await household.register()
  const device = await openDevice(person)
  // At home in the evening.
  await device.push(device.event('transaction', 'CREATE', device.record({ trans_time: '21:40:00' })))
  const bills = `日期,收/支,金额,交易对方,支付方式
2026-05-01 08:05:00,支出,12.50,瑞幸咖啡,微信
2026-05-01 15:30:00,支出,12.50,瑞幸咖啡,微信
2026-05-01 15:31:00,收入,12.50,退款,微信`
  const result = await upload(person, bills)
  expect(result).toMatchObject({ inserted_count: 2, skipped_count: 1, alike_lines: [2] })
  expect(result.message).toContain('1 笔账本里已有同一天、同样金额的账，没有再记')
  expect(await upload(person, bills)).toMatchObject({ inserted_count: 0, alike_lines: [2] })

  const chosen = { total_parsed: 1, alike_lines: [] }
  expect(await upload(person, bills, [2])).toMatchObject({ ...chosen, inserted_count: 1 })
  expect(await upload(person, bills, [2])).toMatchObject({ ...chosen, inserted_count: 0 })
  expect(await upload(person, bills)).toMatchObject({ inserted_count: 0, alike_lines: [] })
  expect(await recordsOf(person)).toHaveLength(4)
})

/** A coffee an hour, each paid in another way. */
const ofApp = (...paid: string[]) => `微信支付账单明细
交易时间,交易对方,收/支,金额,支付方式
${paid.map((way, hour) => `2026-05-01 1${hour}:30:00,瑞幸咖啡,支出,12.50,${way}`).join('\n')}`

test('two payments of one amount on one day are told apart by their accounts and times', async () => {
  const person = await household.register()
  const device = await openDevice(person)
  const [wechat, alipay] = device.accounts
  const card = device.event('account', 'CREATE', {
    id: 'card',
    data: { name: '招商银行', type: 'DEBIT_CARD' },
  })
  const typed = [
    device.record({ account_id: alipay!.id }),
    device.record({ account_id: wechat!.id, amount_minor: 300 }),
  ]
  await device.push(card, ...typed.map((record) => device.event('transaction', 'CREATE', record)))
  expect(await upload(person, ofApp('零钱'))).toMatchObject({ inserted_count: 1 })

  // The bank tells of the first coffee as well, and of one that nobody has noted. The other two were not paid by it.
  const statement = `招商银行交易流水
交易日期,交易时间,支出金额,余额,对方户名
20260501,113004,12.50,7.00,财付通-瑞幸咖啡
20260501,153000,12.50,7.00,瑞幸咖啡`
  expect(await upload(person, ofApp('零钱', '招商银行(1234)'))).toMatchObject({ inserted_count: 1 })
  expect(await upload(person, statement)).toMatchObject({ inserted_count: 1, alike_lines: [3] })
  const booked = await recordsOf(person)
  const coffees = booked.filter(({ amount_minor }) => amount_minor === 1250)
  expect(coffees.map(({ trans_time, account_id }) => [trans_time, account_id])).toEqual([
    ['08:30:00', alipay!.id],
    ['10:30:00', wechat!.id],
    ['11:30:00', 'card'],
    ['15:30:00', 'card'],
  ])
})

test('an account says nothing where all records were left on the one that is proposed', async () => {
  const person = await household.register()
  const device = await openDevice(person)
  const typed = [1000, 1001].map((amount_minor) => device.record({ amount_minor }))
  await device.push(...typed.map((record) => device.event('transaction', 'CREATE', record)))
  const payments = typed.map(({ amount }) => `2026-05-01,支出,${amount},便利店,余额`)
  const bills = `支付宝交易明细\n日期,收/支,金额,交易对方,支付方式\n${payments.join('\n')}`
  expect(await upload(person, bills)).toMatchObject({ inserted_count: 0, skipped_count: 2 })
})

test('whoever pays with a card through an app may have noted either', async () => {
  const person = await household.register()
  const device = await openDevice(person)
  const card = device.event('account', 'CREATE', {
    id: 'card',
    data: { name: '招商银行', type: 'DEBIT_CARD' },
  })
  await device.push(card, device.event('transaction', 'CREATE', device.record()))
  const statement = `招商银行交易流水
交易日期,支出金额,余额,对方户名
20260501,12.50,7.00,财付通-瑞幸咖啡`
  expect(await upload(person, statement)).toMatchObject({ inserted_count: 0, alike_lines: [3] })
})

test('a transfer in the book is what the bank of either account calls a payment', async () => {
  const person = await household.register()
  const device = await openDevice(person)
  await device.push(device.event('transaction', 'CREATE', device.transfer()))
  const payments = `日期,收/支,金额,交易对方,支付方式
2026-05-01,支出,12.50,书店,现金
2026-05-01,收入,12.50,张三,微信
2026-05-01,收入,12.50,张三,支付宝
2026-05-01,支出,12.50,张三,`
  expect(await upload(person, payments)).toMatchObject({ inserted_count: 2, alike_lines: [4, 5] })

  // Where the file has the transfer itself, a payment of the same amount is another one.
  await device.push(device.event('transaction', 'CREATE', device.transfer({ trans_date: '2026-05-02' })))
  const both = `日期,收/支,金额,交易对方,支付方式
2026-05-02,支出,12.50,面馆,微信
2026-05-02,支出,12.50,零钱提现,微信`
  expect(await upload(person, both)).toMatchObject({ inserted_count: 1, alike_lines: [] })
})

test.each([
  ['a screenshot, which names no account', 'AI_SCREENSHOT', 'alipay'],
  ['a notice that named only the app', 'AUTOMATION_NOTIFICATION', 'wechat'],
])('a payment by card is known from %s', (_, source_type, account_id) => {
  const paid = { type: 'EXPENSE', amount_minor: 3500, notes: '伞店' }
  const record = { ...paid, source_type, account_id, trans_time: '12:01' } as TransactionRow
  const bill = { ...paid, account_id: 'card', app_id: 'wechat', trans_time: '12:00:07' } as PlacedBill
  expect(finishNow(findKnown([bill], [record], true)).size).toBe(1)
})

test.each([
  [
    'a bank above its lines',
    `招商银行交易流水,,,
账号：6214********8888,,,
交易日期,交易摘要,交易金额,余额
20260508,消费,-32.00,8.00
20260509,网上支付,-5.00,3.00`,
    ['招商银行', '招商银行'],
  ],
  [
    'the bill of a credit card above its lines',
    `招商银行信用卡账单,,
交易日,记账日,交易摘要,金额
20260508,20260509,面馆,32.00`,
    ['招行信用卡'],
  ],
  [
    'a payment app on each line, and calls its own balance nothing else',
    `支付宝交易明细,,,,
交易时间,交易对方,收/支,金额,收/付款方式
2026-05-08 08:05:00,面馆,支出,32.00,账户余额&红包
2026-05-08 09:05:00,张三,收入,5.00,
2026-05-08 10:05:00,书店,支出,5.00,招商银行储蓄卡(8888)
2026-05-08 11:05:00,书店,支出,6.00,招商银行信用卡(9999)
2026-05-08 12:05:00,书店,支出,7.00,建设银行(7777)`,
    ['支付宝', '支付宝', '招商银行', '招行信用卡', undefined],
  ],
])('the account that is named by %s', async (_, file, accounts) => {
  const person = await household.register()
  const device = await openDevice(person)
  // Hardly anybody writes down the number of a card.
  const cards = {
    debit: { name: '招商银行', type: 'DEBIT_CARD' },
    credit: { name: '招行信用卡', type: 'CREDIT_CARD' },
  }
  const create = ([id, data]: [string, object]) => device.event('account', 'CREATE', { id, data })
  expect((await device.push(...Object.entries(cards).map(create))).codes).toEqual([])
  const { moved_accounts } = await upload(person, file)
  expect((await recordsOf(person)).map(({ account_name }) => account_name)).toEqual(accounts)
  const named = new Set(accounts.filter(Boolean))
  expect(moved_accounts.map(({ name }: { name: string }) => name)).toEqual([...named])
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
