import { expect, test } from 'vitest'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const inBook = (id: string) => `/api/preferences?book_id=${id}`
const UNTOUCHED = { enable_account_selection: true }

test('a skin goes with its person into every book, what is chosen for a book stays there', async () => {
  const [person, other] = [await household.register(), await household.register()]
  const trip = (await person.post('/api/books', { name: '旅行', currency: 'JPY' })).body.id
  const chosen = async (id = person.bookId) => (await person.get(inBook(id))).body
  expect(await chosen()).toEqual(UNTOUCHED)

  await person.put(inBook(person.bookId), { hide_amount: true, skin_theme: 'cherry' })
  expect([await chosen(), await chosen(trip)]).toEqual([
    { ...UNTOUCHED, hide_amount: true, skin_theme: 'cherry' },
    { ...UNTOUCHED, skin_theme: 'cherry' },
  ])
  await person.put(`/api/preferences/skin?skin_theme=matcha&book_id=${trip}`)
  expect(await chosen()).toHaveProperty('skin_theme', 'matcha')
  expect((await person.post('/api/skins/amber_gold/apply')).status).toBe(200)
  expect(await chosen(trip)).toEqual({ ...UNTOUCHED, skin_theme: 'amber_gold' })

  expect((await other.get(inBook(other.bookId))).body).toEqual(UNTOUCHED)
})

test('income that goes to no account forgets the one before', async () => {
  const person = await household.register()
  const choose = async (choice: object) => (await person.put(inBook(person.bookId), choice)).body
  const card = { default_income_account_id: 'card', default_income_account_name: '工资卡' }
  const none = { default_income_account_name: '不关联账户' }
  expect(await choose(card)).toMatchObject(card)
  expect(await choose(none)).toMatchObject({ ...none, default_income_account_id: null })
  expect(await choose({ enable_account_selection: false })).toMatchObject({ enable_account_selection: false })
})
