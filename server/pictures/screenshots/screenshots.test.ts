/*
 * Draws lists of payments from text, has readPayments read them and compares each payment as one
 * line of words. Positions matter here, because the rules tell amounts from names, and one payment
 * from the next, by where pieces stand. The reading helper passes the same pieces as first and
 * second look; the test of the second look builds figures of its own. The last test needs no
 * drawing and gives finished payments to mergePayments.
 */
import { describe, expect, test } from 'vitest'
import type { Piece } from '../pieces'
import { mergePayments } from './merge-payments'
import { readPayments } from './read-payments'

/**
 * So early in January, 昨天 is New Year's Day, and 12月31日 has to fall in the year before.
 */
const TODAY = '2027-01-02'

/** A list as it is drawn: names and what stands under them at the left, amounts at the right, a gap between payments. */
function draw(text: string): Piece[][] {
  let top = 0
  return text.split('\n').map((line) => {
    // Lines of one payment are 24 apart, and a blank line makes that 74. The border between two
    // payments is drawn in the middle of the widest gap, so a list without blank lines would be
    // parted wrongly.
    top += line.trim() ? 24 : 50
    const [left = '', right = ''] = line.trim().split(/ {3,}/)
    const piece = (words: string, at: number) => ({
      text: words,
      left: at,
      right: at + widthOf(words),
      top,
      bottom: top + 16,
      confidence: 90,
    })
    return [...(left ? [piece(left, 20)] : []), ...(right ? [piece(right, 300)] : [])]
  })
}

/**
 * Widths set the right edges, and an amount must begin beyond half of the furthest one. -28.00 is
 * 51 wide and ends at 351; if nothing reaches further, the middle is about 175, between the
 * columns at 20 and 300.
 */
const WIDTHS = { ' ': 0, '-': 6, '.': 5, ',': 5 } as Record<string, number>
const widthOf = (words: string) => [...words].reduce((width, sign) => width + (WIDTHS[sign] ?? 10), 0)

/** Both looks at the amounts tell the same. */
const read = (text: string, currency = 'CNY') =>
  readPayments(draw(text), draw(text).flat(), TODAY, currency).map(
    ({ merchant, day, time, kind, amount_minor }) =>
      [merchant, day, time, kind, amount_minor].map((value) => value ?? '-').join(' '),
  )

describe('a list of payments', () => {
  test('tells no year, and may begin in the new one', () => {
    // 十 is a misread plus and makes an income. 1月3日 is still to come in 2027, so it is read as
    // 2026.
    const list = `18:05   5G 87%
      2027年1月
      支出 ¥58.00 收入 ¥0.00

      饿了么   -28.00
      今天 08:12

      中国移动   -30.00
      昨天 19:30

      张三   十 1,088.50
      1月1日 00:01

      全家便利店   -7.00
      12月31日 23:59

      零钱提现   -500.00
      1月3日 10:00`
    expect(read(list)).toEqual([
      '饿了么 2027-01-02 08:12 EXPENSE 2800',
      '中国移动 2027-01-01 19:30 EXPENSE 3000',
      '张三 2027-01-01 00:01 INCOME 108850',
      '全家便利店 2026-12-31 23:59 EXPENSE 700',
      '零钱提现 2026-01-03 10:00 - 50000',
    ])
  })

  test('may have its days above what happened on them, or belong to an older month', () => {
    // No line has both a day and a time, so the days are headings, each for what stands below it
    // up to the next. The lines with 余额 are kept for their time alone.
    const bank = `交易明细
      2026-12-30 星期三

      美团支付   -23.50
      12:22:09 尾号1234 余额 1,020.33

      工资   +8,000.00
      09:00:00 尾号1234 余额 1,043.83

      2026-12-29 星期二

      国网电费   -120.00
      18:20:11 尾号1234 余额 43.83`
    expect(read(bank)).toEqual([
      '美团支付 2026-12-30 12:22 EXPENSE 2350',
      '工资 2026-12-30 09:00 INCOME 800000',
      '国网电费 2026-12-29 18:20 EXPENSE 12000',
    ])
    // The heading of the month sets the latest possible day, so 11-30 falls in 2025 and not in
    // 2026.
    expect(read('2025年11月\n\n盒马鲜生   -66.20\n11-30 21:44')).toEqual([
      '盒马鲜生 2025-11-30 21:44 EXPENSE 6620',
    ])
  })

  test('may say what was spent on a day beside it, and name days in the names', () => {
    // What stands level with a heading is a sum of the day and no payment. The 3,000.00 has no
    // sign among amounts that have one, so it gets no kind.
    const list = `2026年12月
      今天 星期六   支出 ¥28.00
      肯德基   -28.00
      12:03

      12月30日 星期三   支出 ¥519.90
      信用卡还款-2025年1月账单   3,000.00
      21:18

      余额宝-2026.12.29-收益   +0.35
      03:12

      优衣库官方旗舰店 羽绒服...   -519.90
      09:00   交易关闭`
    expect(read(list)).toEqual([
      '肯德基 2027-01-02 12:03 EXPENSE 2800',
      '信用卡还款-2025年1月账单 2026-12-30 21:18 - 300000',
      '余额宝-2026.12.29-收益 2026-12-30 03:12 INCOME 35',
      '优衣库官方旗舰店羽绒服 2026-12-30 09:00 - 51990',
    ])
  })

  test('has the amounts that a second look proves, puts right or finds', () => {
    const list = `美团外卖   -28.90
      12月30日 18:05

      滴滴出行   -1529.38
      12月30日 14:03

      全家便利店   -7.00
      12月30日 08:01

      中国移动   呈 3SL3
      12月29日 20:10

      京东   -20.00
      12月29日 12:02

      拼多多   -18.00
      12月28日 09:10`
    // The first look has a confidence of 50 throughout. Where both agree, 60 is enough and 50 is
    // not; where they differ, 92 replaces the first reading and 55 leaves no amount.
    const second: [text: string, confidence: number][] = [
      ['-28.90', 60],
      ['-159.38', 92],
      ['-7.90', 55],
      ['-35.13', 91],
      ['-20.00', 50],
    ]
    const lines = draw(list).map((line) => line.map((piece) => ({ ...piece, confidence: 50 })))
    const amounts = lines.flat().filter(({ left }) => left === 300)
    // Figures take their places from the amounts in order. There are five for six amounts, so 拼多多
    // has no second reading and stays without an amount.
    const figures = second.map(([text, confidence], index) => ({ ...amounts[index]!, text, confidence }))
    expect(
      readPayments(lines, figures, TODAY, 'CNY').map(({ merchant, amount_minor }) => [
        merchant,
        amount_minor,
      ]),
    ).toEqual([
      ['美团外卖', 2890],
      ['滴滴出行', 15938],
      ['全家便利店', undefined],
      ['中国移动', 3513],
      ['京东', undefined],
      ['拼多多', undefined],
    ])
  })

  test.each([
    ['1', '京东 - 14:03 EXPENSE 200'],
    ['9', '京东 2026-12-09 14:03 EXPENSE 200'],
  ])('has no day where one is far out of order: 12月%s日', (day, payment) => {
    // Between 12月12日 and 12月10日, three days of grace on each side allow the 7th to the 15th. The
    // 9th passes, the 1st loses its day.
    const list = `美团   -1.00
      12月12日 18:05

      京东   -2.00
      12月${day}日 14:03

      饿了么   -3.00
      12月10日 08:01`
    expect(read(list)[1]).toBe(payment)
  })

  test('may be that of a credit card, with nothing but days under the clock of the phone, and no signs', () => {
    // The clock stands above every day, so the days are not taken for headings. Three amounts
    // without any sign make a card bill and count as spent, except 还款, which only moves money.
    const list = '18:32   87%\n\n海底捞   ¥388.00\n12/27\n\n京东   ¥49.00\n12/25\n\n还款   ¥500.00\n12/20'
    expect(read(list)).toEqual([
      '海底捞 2026-12-27 - EXPENSE 38800',
      '京东 2026-12-25 - EXPENSE 4900',
      '还款 2026-12-20 - - 50000',
    ])
  })

  test('has no amount where its point was lost', () => {
    // Yuan need two decimals, so -990 is left unread and not guessed to be 9.90. Yen have none,
    // and 1,280 is whole.
    expect(read('瑞幸咖啡   -990\n12月26日 14:02')).toEqual(['瑞幸咖啡 2026-12-26 14:02 EXPENSE -'])
    expect(read('ローソン   -1,280\n12月26日 14:02', 'JPY')).toEqual([
      'ローソン 2026-12-26 14:02 EXPENSE 1280',
    ])
  })
})

test('what two pictures show is one payment, and what one of them shows twice is two', () => {
  const shop = {
    merchant: '全家便利店',
    day: '2026-12-28',
    time: '08:01',
    kind: 'EXPENSE',
    amount_minor: 700,
  } as const
  const ride = { ...shop, merchant: '滴滴出行', amount_minor: 1860 }
  // The cut ride has only its kind and amount, which are enough to find it in the other picture.
  const first = [shop, shop, { ...ride, day: undefined, time: undefined, merchant: '' }]
  const second = [{ ...shop, merchant: '全家便利' }, ride]
  expect(mergePayments([first, second])).toEqual([shop, shop, ride])
  expect(mergePayments([second, first])).toHaveLength(3)
  // With no other picture to complete it, the cut payment is kept.
  expect(mergePayments([first])).toHaveLength(3)
  expect(mergePayments([[{ ...ride, amount_minor: undefined }], second])).toEqual(second)
  const cut = { merchant: '滴滴出行', kind: 'EXPENSE' } as const
  expect(mergePayments([[cut], second])).toEqual(second)
  expect(mergePayments([[cut], [shop]])).toEqual([cut, shop])
  const unread = { ...ride, amount_minor: undefined }
  // One of the two lacks an amount, so the names decide. The payment with a day stays as it is and
  // does not take over the 1860.
  expect(mergePayments([[{ ...cut, amount_minor: 1860 }], [unread]])).toEqual([unread])
})
