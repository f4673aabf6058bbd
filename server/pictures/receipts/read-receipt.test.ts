/*
 * Writes receipts as plain text, passes them to readReceipt and compares the merchant, moment,
 * total and items that come back. Whole receipts come first, then tables of short ones that each
 * try one rule about the total or about prices without a point. The helper makes one piece of each
 * line and turns items into pairs of name and amount. Amounts are expected in the smallest unit,
 * so 66.50 yuan is 6650.
 */
import { expect, test } from 'vitest'
import { readReceipt } from './read-receipt'

/**
 * Days after this one are not accepted as the day of a receipt, which is why 2028-01-30 gives no
 * date below.
 */
const TODAY = '2027-01-01'

const read = (text: string, currency = 'CNY') => {
  // Only the text of a piece matters to readReceipt, so all may lie at zero. Two blanks inside a
  // line stand for the gap between columns.
  const lines = text
    .split('\n')
    .map((line) => [{ text: line.trim(), left: 0, right: 0, top: 0, bottom: 0, confidence: 90 }])
  const { items, ...receipt } = readReceipt(lines, TODAY, currency)
  return { ...receipt, items: items.map(({ raw_name, final_amount }) => [raw_name, final_amount]) }
}

test('a receipt tells where, when, what and how much', () => {
  // 洗衣液 2kg has no figures at its end, so its name waits for the 39.90 on the next line. The 找零
  // shows that 100.00 was handed over, which leaves 合计 as the total.
  const receipt = read(`华润万家超市
    欢迎光临
    小票号:0012873 收银员:08
    2026-12-30 18:22:15
    品名 数量 金额
    纯牛奶 250mL 2 6.50 13.00
    1 优惠套餐 15.6
    洗衣液 2kg
    6901234567892 1 39.90
    会员折扣 -2.00
    合计: 3 件 66.50
    实收 100.00 找零 33.50
    谢谢惠顾 电话 0755-12345678`)
  expect(receipt).toEqual({
    merchant_name: '华润万家超市',
    paid_total: 6650,
    trans_date: '2026-12-30',
    trans_time: '18:22',
    items: [
      ['纯牛奶 250mL', 1300],
      ['优惠套餐', 1560],
      ['洗衣液 2kg', 3990],
    ],
  })
})

test('a dinner is paid when it ends, for what is left after all that is taken off', () => {
  // The line with 结账 is asked for its day before all others, so the opening time the day before
  // does not count.
  const receipt = read(`ER ee
    老王家常菜馆
    取餐号 0872
    开台时间:2026/12/30 22:02
    结账时间:2026/12/31 00:47
    宫保鸡丁  1  42.00
    青岛啤酒  K,  36.00
    米饭
    2.00 x 4  8.00
    可乐
    4.00 X 工  4.00
    消费合计  90.00
    折扣(9折)  -9.00
    抹零  -1.00
    实付金额  80.00`)
  expect(receipt).toMatchObject({ merchant_name: '老王家常菜馆', paid_total: 8000, trans_date: '2026-12-31' })
  expect(receipt.items).toEqual([
    ['宫保鸡丁', 4200],
    ['青岛啤酒', 3600],
    ['米饭', 800],
    ['可乐', 400],
  ])
  expect(read('市一医院\n挂号费 25.00\n合计 25.00\n医保统筹支付 20.00\n个人支付 5.00').paid_total).toBe(500)
})

// Without change, 实收 counts only up to the total: 100.00 is more than 66.50, so 66.50 stays.
test.each([
  ['less than the shop asked for at first', '应收: 20.00\n减免: 10.00\n实收: 10.00', 1000],
  ['not what was handed over, though 找零 is hard to read', '苹果 40.64\n实收 50.00\n找夫 9.36', null],
  ['not more than the shop asked for', '合计 66.50\n实收 100.00', 6650],
  ['what was asked, where there was change', '应收 66.50\n实付 100.00\n找零 33.50', 6650],
  ['more than the things cost, with what was brought', '商品合计 30.00\n配送费 3.00\n实付 33.00', 3300],
  ['not a sum from which something was taken off', '牛奶 30.00\n合计 30.00\n优惠 5.00\n寺忖 25.00', null],
  ['a sum that was paid, whatever was saved', '合计 30.00\n微信 30.00\n已优惠 5.00', 3000],
  ['behind the dirt of an edge', '面包 9.00\n国人合计 9.00', 900],
  ['the only amount of a slip', '交易类型:消费\n金额: RMB 128.60', 12860],
])('what was paid is %s', (_, text, total) => {
  expect(read(text).paid_total).toBe(total)
})

/**
 * 13.00, 9.90 and 4.00 make 26.90, so only that total proves the doubtful price.
 */
const list = (total: string) => `牛奶 13.00?\n9.90\n面包 4.00\n合计 ${total}`

test('a doubtful price counts where the total proves it, and one without a name is not left out', () => {
  expect(read(list('26.90')).items).toEqual([
    ['牛奶', 1300],
    ['', 990],
    ['面包', 400],
  ])
  expect(read(list('76.90')).items[0]).toEqual(['牛奶', null])
  expect(read('牛奶 13.00\n合计 18.00?').paid_total).toBeNull()
})

/** 26 things for 100 yuan and more, and the first price is blurred. */
const prices = Array.from({ length: 26 }, (_, place) => 10_000 + 100 * place)
const dear = prices.map((price, place) => `商品 ${price / 100}${place ? '' : '?'}`).join('\n')

// With 1.00 and a total of 1314.00, either 1300 may be the one that means 13.00. Two solutions
// prove nothing, so both stay null.
test.each([
  ['proven by the total', '牛奶 13.00\n面包 1337\n合计 26.37', 2637, [1300, 1337]],
  ['proven after a discount', '牛奶 13.00\n面包 1337\n合计 26.37\n优惠 6.37\n实付 20.00', 2000, [1300, 1337]],
  ['a total that its items prove', '牛奶 13.00\n面包 13.37\n合计 2637', 2637, [1300, 1337]],
  ['a dear thing without cents', '手机 3999\n手机壳 29.90\n合计 4028.90', 402890, [399900, 2990]],
  ['a total that was read in part', '牛奶 13.00\n面包 13.37\n合计 7', null, [1300, 1337]],
  ['no total', '牛奶 13.00\n面包 1337', null, [1300, null]],
  ['a total that does not fit', '牛奶 13.00\n面包 1337\n合计 30.00', 3000, [1300, null]],
  ['two ways to add up', '牛奶 1300\n面包 1300\n水 1.00\n合计 1314.00', 131400, [null, null, 100]],
  ['in doubt where nobody writes points', '牛肉面 118\n米饭 2\n合计 150?', null, [11800, 200]],
  ['nobody writes points there', '牛肉面 118\n米饭 2\n合计 120', 12000, [11800, 200]],
  ['one blurred among many in whole yuan', `${dear}\n合计 2925`, 292500, prices],
])('a price that lost its point: %s', (_, text, total, amounts) => {
  const { paid_total, items } = read(text)
  expect([paid_total, items.map(([, amount]) => amount)]).toEqual([total, amounts])
})

test('a long table of figures holds nobody up', () => {
  // The A keeps the figures from reaching the end of the line. If blanks could be parted in two
  // ways, the attempts would double with each gap.
  expect(read(`${'1  '.repeat(28)}A\n合计 5.00`).paid_total).toBe(500)
})

test('what can not be read stays empty, and yen have no point to lose', () => {
  expect(read('一 过 ，\n2028-01-30')).toEqual({
    merchant_name: '',
    paid_total: null,
    trans_date: null,
    trans_time: null,
    items: [],
  })
  expect(read('おにぎり 1,280\n合計 1,280\n合计 1,280', 'JPY')).toMatchObject({ paid_total: 1280 })
})
