import { beforeEach, expect, test } from 'vitest'
import { formatLocalDate } from '@/ledger/calendar'
import { completeLogin } from '../login/complete-login'
import { answerRequests, downloadBook, emptyDevice, signInHere } from '../test-household'
import { createTransaction } from './entries'
import { readKeptMonth } from './kept-month'

beforeEach(async () => {
  emptyDevice()
  answerRequests({})
  await signInHere()
  await downloadBook()
})

const spend = (notes: string) =>
  createTransaction({ type: 'EXPENSE', amount: 1, trans_date: formatLocalDate(), notes })

test('what is kept of a month is small, and its sums are whole', async () => {
  await spend('很长的备注'.repeat(10_000))
  for (let count = 1; count < 40; count++) await spend('地铁')

  await completeLogin({ token: 'token-2', user: { id: 'user-1' } })
  expect(readKeptMonth()).toMatchObject({ total_expense: 40, days: [{ total_expense: 40 }] })
  expect(readKeptMonth()!.days[0]!.items).toHaveLength(15)
  expect(JSON.stringify(readKeptMonth()).length).toBeLessThan(10_000)
})
