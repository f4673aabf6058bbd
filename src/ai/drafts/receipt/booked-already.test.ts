import { expect, test } from 'vitest'
import { answerRequests, emptyDevice, signInHere } from '@/link/test-household'
import { enqueueMutation } from '@/storage/outbox'
import { findBooked } from './booked-already'

const find = (day: string, paid_total: string | null) =>
  findBooked({ occurred_at_local: `${day} 12:30`, amounts: { paid_total } }, 'CNY')?.id

test('a receipt is known again by its day and what was paid', async () => {
  emptyDevice()
  answerRequests({})
  await signInHere()
  const noodles = { id: 'noodles', type: 'EXPENSE' as const, amount: '26.50', trans_date: '2026-05-01' }
  await enqueueMutation('CREATE', noodles)
  await enqueueMutation('CREATE', { ...noodles, id: 'refund', type: 'INCOME', amount: '30' })

  expect(find('2026-05-01', '26.5')).toBe('noodles')
  expect(find('2026-05-02', '26.5')).toBeUndefined()
  expect(find('2026-05-01', '30')).toBeUndefined()
  expect(find('2026-05-01', null)).toBeUndefined()
})
