import { expect, test } from 'vitest'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const inBook = (id: string) => `/api/preferences?book_id=${id}`

test('of two devices that change what is worn at once, the second hears of the first', async () => {
  const person = await household.register()
  const trip = (await person.post('/api/books', { name: '旅行', currency: 'JPY' })).body.id
  const wear = (slots: string, expected_badge_revision?: number) =>
    person.put(inBook(person.bookId), {
      equipped_badge_slots: slots,
      expected_badge_revision,
      hide_amount: true,
    })

  const replies = await Promise.all([wear('{"main":"s7"}', 0), wear('{"main":"v1"}', 0)])
  expect(replies.map(({ status }) => status).sort()).toEqual([200, 409])
  const [worn] = replies.filter(({ status }) => status === 200)
  expect(worn!.body.equipped_badge_revision).toBe(1)

  expect((await wear('{}')).status).toBe(409)
  await person.put(inBook(trip), { equipped_badge_revision: 7 })
  const { equipped_badge_slots, equipped_badge_revision } = worn!.body
  expect((await person.get(inBook(trip))).body).toMatchObject({
    equipped_badge_slots,
    equipped_badge_revision,
  })
  expect((await wear('{}', 1)).body).toMatchObject({ equipped_badge_slots: '{}', equipped_badge_revision: 2 })
})
