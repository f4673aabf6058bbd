/*
 * Mounts the account sheet and reads the balances it shows, first from the accounts it is given
 * and then from the summary of assets. The summary is mocked and gives undefined until a test sets
 * it.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { getAssetsSummarySnapshot } from '@/link/assets/asset-views'
import AccountSheet from './AccountSheet.vue'

vi.mock('@/link/assets/asset-views', () => ({ getAssetsSummarySnapshot: vi.fn() }))

// The icons of banks are loaded on demand.
afterEach(() => vi.dynamicImportSettled())

function shownBalances(currency: string, current_balance: number) {
  // The second account has no balance and must show dashes, not zero.
  const accounts = [
    { id: 'cash', name: '现金', current_balance },
    { id: 'gone', name: '旧卡' },
  ]
  const props = { modelValue: true, accounts, chosen: null, type: 'EXPENSE' as const, currency }
  return mount(AccountSheet, { props })
    .findAll('.tabular-nums')
    .map((balance) => balance.text())
}

test.each([
  ['CNY', 1234.5, '¥1,234.50'],
  ['JPY', 1234, '¥1,234'],
  ['KWD', 1234.565, 'KWD1,234.565'],
])('a balance in %s has all its digits', (currency, balance, text) => {
  // With nothing chosen, the mark is on the first row, which stands for no account.
  expect(shownBalances(currency, balance)).toEqual(['--当前选中 ✓', text, '--'])
})

test('a record that waits to be sent counts', () => {
  const items = [{ id: 'cash', name: '现金', current_balance: -5, current_balance_minor: '-500' }]
  const cash = { group_type: 'CASH', group_name: '现金', items, total_balance: -5 }
  vi.mocked(getAssetsSummarySnapshot).mockReturnValue({
    net_asset: -5,
    total_asset: 0,
    total_debt: 5,
    groups: [cash],
  })
  // The account itself says 0, so the -5 can only come from the summary.
  expect(shownBalances('CNY', 0)[1]).toBe('¥-5.00')
})
