import { expect, test } from 'vitest'
import type { BurnRate } from '@/ledger/budgets/burn-rate'
import { allowanceOf } from './pace'

test.each([
  ['with days left', 'HEALTHY', 12, true, '建议每日支出限额'],
  ['on its last day', 'LAST_DAY', 0, true, '今日剩余可用安全结余'],
  ['overspent on its last day', 'OVERSPENT', 0, true, '当前超支赤字额度'],
  ['that is over', 'HEALTHY', 0, false, undefined],
  ['that is over and was overspent', 'OVERSPENT', 0, false, '当前超支赤字额度'],
] as const)('a period %s', (_, status, remaining_days, isCurrent, label) => {
  const pace = { status, remaining_days, deficit: 7, daily_recommended: 3 } as BurnRate
  expect(allowanceOf(pace, isCurrent)?.label).toBe(label)
})
