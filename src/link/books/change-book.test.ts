import { beforeEach, expect, test } from 'vitest'
import { MISSING, type Right } from '@/ledger/rights'
import { cacheEntryMetadata } from '@/storage/intake'
import { listOutbox } from '@/storage/outbox'
import { adjustAccountBalance } from '../assets/balance-adjustments'
import { refreshFinancialCheckpoint } from '../figures/financial-projection'
import {
  createAccount,
  createCategory,
  deleteCategory,
  reorderCategories,
  updateAccount,
} from '../metadata/edit-entry-metadata'
import { createTransaction, createTransfer, deleteTransaction, updateTransaction } from '../records/entries'
import { answerRequests, emptyDevice, signInHere } from '../test-household'
import { refreshBooks } from './books'

const BOOK = { id: 'book-1', name: '家', currency: 'CNY' }
const LUNCH = { type: 'EXPENSE', amount: '12.50', trans_date: '2026-05-06' } as const
const ACCOUNTS = ['cash', 'card'].map((id) => ({ id, book_id: 'book-1', name: id, initial_balance_minor: 0 }))

const allow = async (rights?: Partial<Record<Right, boolean>>) => {
  answerRequests({ 'GET /api/books': [{ ...BOOK, rights }] })
  await refreshBooks()
  answerRequests({})
}

let lunch: string

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  await cacheEntryMetadata('category', [{ id: 'food', name: '餐饮', type: 'EXPENSE', sort_order: 1 }])
  await cacheEntryMetadata('account', ACCOUNTS)
  answerRequests({
    'GET /api/sync/financial-checkpoint': {
      data: {
        book_id: 'book-1',
        snapshot_id: 'sum-1',
        seq: 0,
        currency: 'CNY',
        total: 0,
        has_more: false,
        budget_schema: 1,
        checkpoint_validator: `"fm1-${'a'.repeat(64)}"`,
        accounts: ACCOUNTS,
        budget_config: { version: 1, categories: [], budgets: [], adjustments: [] },
        rows: [],
      },
    },
  })
  await refreshFinancialCheckpoint()
  lunch = (await createTransaction(LUNCH)).id
})

test.each<[change: string, right: 'add' | 'edit' | 'delete', deed: () => Promise<unknown>]>([
  ['a record', 'add', () => createTransaction(LUNCH)],
  ['a transfer', 'add', () => createTransfer({ from_account_id: 'cash', to_account_id: 'card', amount: 1 })],
  ['a category', 'add', () => createCategory({ name: '宠物', type: 'EXPENSE' })],
  ['an account', 'add', () => createAccount({ name: '零钱罐' })],
  ['other notes', 'edit', () => updateTransaction(lunch, { notes: '面条' })],
  ['another name for an account', 'edit', () => updateAccount('cash', { name: '钱包' })],
  ['a new order', 'edit', () => reorderCategories([{ id: 'food', sort_order: 2 }])],
  ['a counted balance', 'edit', () => adjustAccountBalance('cash', '100')],
  ['a record to delete', 'delete', () => deleteTransaction(lunch)],
  ['a category to delete', 'delete', () => deleteCategory('food')],
])('%s takes the right to %s, also offline', async (_, right, deed) => {
  const others = { add: true, edit: true, delete: true }
  await allow({ ...others, [right]: false })
  const waiting = listOutbox()
  await expect(deed()).rejects.toThrow(MISSING[right])
  expect(listOutbox()).toEqual(waiting)

  await allow({ add: false, edit: false, delete: false, [right]: true })
  await deed()
  expect(listOutbox()).toHaveLength(waiting.length + 1)
})

test('a list that was copied before the server told rights refuses nothing', async () => {
  await allow()
  await createTransaction(LUNCH)
  expect(listOutbox()).toHaveLength(2)
})
