import { expect, test } from 'vitest'
import { finishNow } from '@/base/slices'
import { findBills } from './find-bills'
import { payeeIn } from './payee'

const TODAY = '2027-05-24'

/** `03-05 30 notes`, each a charge of this year. */
const find = (...lines: string[]) => {
  const charges = lines.map((line) => {
    const [, day, amount, notes = ''] = /^(\S+) (\S+) (.+)$/.exec(line)!
    return { day: `2027-${day}`, amount_minor: Number(amount), payee: payeeIn(notes) }
  })
  return finishNow(findBills(charges, TODAY)).map(
    ({ merchant_name, amount_minor, cadence }) => `${merchant_name} ${amount_minor} ${cadence}`,
  )
}

test.each([
  [
    'notes that differ by the month',
    [
      '03-05 99 中国电信 宽带费 2027年3月',
      '04-05 99 中国电信 宽带费 2027年4月',
      '05-05 99 中国电信 宽带费 2027年5月',
    ],
    ['中国电信 宽带费 99 MONTHLY'],
  ],
  [
    'periods before the name',
    ['03-01 3000 3月房租', '04-01 3000 四月份房租', '05-01 3000 房租 5月'],
    ['房租 3000 MONTHLY'],
  ],
  [
    'a plan of the application',
    ['03-01 3000 房租 (定时计划执行)', '04-01 3000 房租 (定时计划执行)', '05-01 3000 房租 (定时计划执行)'],
    ['房租 3000 MONTHLY'],
  ],
  [
    'a price that rose',
    ['03-05 30 视频会员', '04-05 30 视频会员', '05-05 35 视频会员'],
    ['视频会员 30 MONTHLY'],
  ],
  [
    'two bills of one payee',
    ['03', '04', '05'].flatMap((month) => [`${month}-05 58 中国移动 话费`, `${month}-18 128 中国移动 宽带`]),
    ['中国移动 话费 58 MONTHLY', '中国移动 宽带 128 MONTHLY'],
  ],
  [
    'a bill beside single purchases for nearly as much',
    ['03-05 30 小店', '03-12 32 小店', '04-05 30 小店', '04-26 31 小店', '05-05 30 小店'],
    ['小店 30 MONTHLY'],
  ],
  [
    'two phones on one day',
    ['03', '04', '05'].flatMap((month) => [`${month}-05 50 话费`, `${month}-05 50 话费`]),
    ['话费 100 MONTHLY'],
  ],
  ['amounts that differ', ['03-05 30 电费', '04-05 90 电费', '05-05 250 电费'], []],
  [
    'notes that never end',
    ['03', '04', '05'].map((month) => `${month}-05 30 宽带费 2M${'!'.repeat(250_000)}a`),
    ['宽带费 2M 30 MONTHLY'],
  ],
  ['names that differ', ['03-05 30 理发', '04-05 30 花店', '05-05 30 药店'], []],
])('%s', (_, lines, bills) => {
  expect(find(...lines)).toEqual(bills)
})
