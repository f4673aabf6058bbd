/*
 * Checks what two members of one book may do to each other's events and what one of them still
 * learns after leaving. `openFamily` registers both, lets the second join the first one's book and
 * opens a device for each on that same book. The second person keeps a book of her own, which the
 * last test uses to ask about the book she left.
 */
import { expect, test } from 'vitest'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'
import { invite, join } from '../testing/join-book'

const household = await startHousehold()

async function openFamily() {
  const [ming, lin] = [await household.register(), await household.register()]
  await join(lin, await invite(ming))
  return { ming, lin, his: await openDevice(ming), hers: await openDevice(lin, ming.bookId) }
}

test("nobody's counted balance takes the place of another one's", async () => {
  const { ming, his, hers } = await openFamily()
  const [account] = his.accounts
  // Nothing but the initial balance makes up the balance here, so both are expected alike:
  // `count(0, 500)` raises the initial balance from 0 to 500.
  const count = (expected: number, counted: number) => ({
    adjustment_schema: 1,
    account_id: account!.id,
    currency: 'CNY',
    new_balance_minor: counted,
    expected_balance_minor: expected,
    expected_initial_minor: expected,
    result_initial_minor: counted,
    remark: '',
  })
  const first = his.event('account_adjust', 'CREATE', count(0, 500))
  await his.push(first)
  // Her count fits the balance of 500 that his left behind, so the borrowed `sync_id` is the one
  // thing wrong with it.
  const forged = { ...hers.event('account_adjust', 'CREATE', count(500, 900)), sync_id: first.sync_id }
  expect((await hers.push(forged)).codes).toEqual(['KEY_MISMATCH'])

  const path = `/api/accounts/${account!.id}/adjustment-logs?book_id=${ming.bookId}`
  // The log still has his entry alone, with 500 and not 900.
  expect((await ming.get(path)).body.items).toMatchObject([{ id: first.sync_id, new_balance_minor: 500 }])
})

test('under a book of their own nobody learns what became of the one that they left', async () => {
  const { ming, lin, hers } = await openFamily()
  const transfer = hers.transfer()
  await hers.push(hers.event('transaction', 'CREATE', transfer))
  const change = hers.event('transaction', 'UPDATE', { ...transfer, notes: '还钱' })
  expect((await hers.push(change)).codes).toEqual([])
  const ask = async (request: string, book_id: string) => {
    const question = { book_id, events: [change], include_transfer_history: true }
    return (await lin.post(`/api/sync/${request}`, question)).body
  }
  // As a member she gets the full answer, which shows that the same question yields nothing later
  // because she has left.
  expect((await ask('mutation-status', ming.bookId)).results).toMatchObject([
    { state: 'COMPLETED', transfer_history: { after: [{}, {}] } },
  ])

  await lin.delete(`/api/books/${ming.bookId}/members/${lin.user.id}`)
  for (const request of ['mutation-status', 'cancel-mutations']) {
    // Her own book is open to her, but the event belongs to the other one, so it is left out
    // without a hint.
    expect(await ask(request, lin.bookId)).toEqual({ book_id: lin.bookId, results: [] })
    expect(await ask(request, ming.bookId)).toMatchObject({ detail: { code: 'BOOK_LEFT' } })
  }
})
