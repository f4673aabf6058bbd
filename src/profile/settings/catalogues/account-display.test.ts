import { afterEach, beforeEach, expect, test } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { getCachedAccounts, refreshEntryMetadata } from '@/link/metadata/entry-metadata'
import { answerRequests, emptyDevice, signInHere, until, type SentRequest } from '@/link/test-household'
import type { UserPreferences } from '@/protocol/preferences'
import { listOutbox } from '@/storage/outbox'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { useAccountDisplay } from './use-account-display'

const ACCOUNTS = [
  { id: 'cash', name: '现金', sort_order: 1 },
  { id: 'loan', name: '老王的借款', sort_order: 2 },
  { id: 'wechat', name: '微信', sort_order: 3 },
  { id: 'card', name: '工资卡', type: 'DEBIT_CARD', sort_order: 4 },
]

let scope: EffectScope
let display: ReturnType<typeof useAccountDisplay>
let stored: UserPreferences
let sent: SentRequest[]

beforeEach(async () => {
  emptyDevice()
  stored = {}
  sent = answerRequests({
    'GET /api/accounts': ACCOUNTS,
    'GET /api/preferences': () => stored,
    'PUT /api/preferences': ({ body }: SentRequest) => (stored = { ...stored, ...body }),
  })
  await signInHere()
  await refreshEntryMetadata('accounts')
  scope = effectScope()
  display = scope.run(useAccountDisplay)!
})
afterEach(() => {
  cancelDialog()
  scope.stop()
})

const account = (id: string) => display.accounts.value.find((entry) => entry.id === id)!
const shown = () => display.accounts.value.filter(display.isShown).map(({ id }) => id)
const changes = () => sent.filter(({ method }) => method === 'PUT').map(({ body }) => body)

test('accounts are hidden one by one, but never the last one', async () => {
  display.toggleAccount(account('cash'))
  display.toggleAccount(account('card'))
  expect(shown()).toEqual(['wechat'])
  display.toggleAccount(account('wechat'))
  expect(globalDialog).toMatchObject({ visible: true, message: '请至少保留一个可见账户用于记账' })
  display.toggleAccount(account('cash'))
  await until(() => changes().length === 3)
  expect(changes().at(-1)).toEqual({ hidden_account_ids: ['card'] })
  expect(shown()).toEqual(['cash', 'wechat'])
})

test('where nobody has chosen, the account that the keypad begins with is named', () => {
  expect([display.defaultOf('EXPENSE')?.id, display.defaultOf('INCOME')?.id]).toEqual(['card', 'card'])
  display.toggleAccount(account('card'))
  expect(display.defaultOf('EXPENSE')?.id).toBe('wechat')
})

test('income can go without an account, expenses can not', async () => {
  display.chooseDefault('EXPENSE', account('wechat'))
  display.chooseDefault('EXPENSE')
  display.chooseDefault('INCOME', account('card'))
  expect([display.defaultOf('EXPENSE')?.id, display.defaultOf('INCOME')?.id]).toEqual(['wechat', 'card'])
  display.chooseDefault('INCOME')
  await until(() => changes().length === 3)
  expect(changes().at(-1)).toEqual({ default_income_account_name: '不关联账户' })
  expect(display.defaultOf('INCOME')).toBeUndefined()
})

test('an order names every account that is listed, and leaves the debts where they are', async () => {
  await display.move(2, -1)
  expect(listOutbox()[0]!.payload).toMatchObject({
    orders: [
      { id: 'cash', sort_order: 0 },
      { id: 'card', sort_order: 1 },
      { id: 'wechat', sort_order: 2 },
    ],
  })
  expect(getCachedAccounts().find(({ id }) => id === 'loan')).toMatchObject({ sort_order: 2 })
})
