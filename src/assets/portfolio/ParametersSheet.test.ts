import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import type { PortfolioHolding } from '@/protocol/vault'
import { useDeed } from '@/ui/use-deed'
import EditHoldingSheet from './EditHoldingSheet.vue'
import ParametersSheet from './ParametersSheet.vue'

enableAutoUnmount(afterEach)

const GOLD = {
  id: 'gold',
  name: '黄金',
  asset_class: 'GOLD',
  holding_units: 100,
  cost_price: 7,
  total_cost: 700,
  current_nav: 7.9,
  daily_pnl_rate: 1.2,
} as PortfolioHolding

const UNSAID = { first_purchase_date: '', issuer: '' }

test.each([
  ['标的名称', '金条', EditHoldingSheet, { name: '金条' }],
  ['产品名称', '金条', ParametersSheet, { name: '金条', ...UNSAID }],
  [
    '最新净值/单价 (元)',
    '8',
    ParametersSheet,
    { name: '黄金', current_nav: '8', daily_pnl_rate: '1.2', ...UNSAID },
  ],
])(
  'whoever changes only "%s" sends no other figure, which may have moved on meanwhile',
  async (label, typed, Sheet, told) => {
    emptyDevice()
    const sent = answerRequests({ 'PUT /api/v1/portfolio/holdings/gold': GOLD })
    await signInHere()
    const sheet = mount(Sheet as typeof ParametersSheet, {
      props: { modelValue: true, holding: GOLD, deed: useDeed(), onSaved: () => {} },
      global: { stubs: { teleport: true } },
    })
    const field = sheet.findAll('label').find((each) => each.text().includes(label))!
    await field.get('input').setValue(typed)
    await sheet.get('form').trigger('submit')
    await until(() => sent.some(({ method }) => method === 'PUT'))
    expect(sent.find(({ method }) => method === 'PUT')!.body).toEqual(told)
  },
)
