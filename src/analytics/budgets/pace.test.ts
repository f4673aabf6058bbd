import { expect, test } from 'vitest'
import type { BurnRate } from '@/ledger/budgets/burn-rate'
import { outlookOf } from './pace'

test.each([
  ['HEALTHY', 12, 50, '预计结余', 50],
  ['DANGER', 12, -50, '预计超支', 50],
  ['OVERSPENT', 2, -7, '预计月末总支出', 300],
  ['COLD_START', 29, 0, '模型建立中', undefined],
  // What is left or missing now stands above.
  ['OVERSPENT', 0, -7, undefined, undefined],
  ['LAST_DAY', 0, 50, undefined, undefined],
] as const)('%s with %i days left: %s', (status, remaining_days, projected_gap, text, amount) => {
  const pace = { status, remaining_days, projected_gap, projected_spend: 300 } as BurnRate
  const outlook = outlookOf(pace, '月末')
  expect([outlook?.text, outlook?.amount]).toEqual([text, amount])
})
