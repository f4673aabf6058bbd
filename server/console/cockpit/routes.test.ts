/*
 * Checks how the list of books is searched through its route, before and after the operator
 * unlocks.
 */
import { expect, test, vi } from 'vitest'
import { openConsole } from '../../testing/console'
import { startHousehold } from '../../testing/household'

// Keeps what the server logs out of the test output.
vi.spyOn(process.stdout, 'write').mockReturnValue(true)

test('operators find a book by its name or its owner, and by a phone number only if they may see it', async () => {
  const household = await startHousehold()
  const mother = await household.register()
  await mother.post('/api/books', { name: 'Garden', currency: 'CNY' })
  const operator = await openConsole(household)
  const find = async (keyword: string) => {
    const { body } = await operator.get(`/api/admin/books?keyword=${keyword}`)
    return body.data.map(({ name }: { name: string }) => name)
  }
  const first = `尾号${mother.phone.slice(-4)}的账本`

  expect(await find('')).toEqual([first, 'Garden', 'lin的账本'])
  // Part of a name is enough, in upper or lower case.
  expect(await find('gard')).toEqual(['Garden'])
  // The same phone number finds nothing while locked, and both of its owner's books once unlocked.
  expect(await find(mother.phone)).toEqual([])
  await operator.unlock()
  expect(await find(mother.phone)).toEqual([first, 'Garden'])
  expect((await operator.get('/api/admin/books?limit=1')).body.data).toEqual([
    expect.objectContaining({ owner_username: mother.phone, tx_count: 0, is_collab: false, member_count: 1 }),
  ])
})
