import { expect, test } from 'vitest'
import { builtinSkins } from '@/ledger/skins/catalogue'
import { openDatabase } from '../database/database'
import { bookPoints } from '../people/points'
import { startHousehold } from '../testing/household'

const household = await startHousehold()

async function registerWith(points: number) {
  const person = await household.register()
  const database = openDatabase(household.dataFolder)
  bookPoints(database, person.user.id, { points, reason: '测试' })
  database.close()
  const inBook = `book_id=${person.bookId}`
  return {
    ...person,
    exchange: (skin: string, key?: string) =>
      person.post(`/api/skins/${skin}/exchange-points`, {}, key ? { 'idempotency-key': key } : {}),
    balance: async () => (await person.get('/api/points/center')).body.data.points,
    worn: async () => (await person.get(`/api/preferences?${inBook}`)).body.skin_theme,
    /** The ways to choose a skin. */
    ways: [
      (skin: string) => person.post(`/api/skins/${skin}/apply`),
      (skin: string) => person.put(`/api/preferences?${inBook}`, { skin_theme: skin }),
      (skin: string) => person.put(`/api/preferences/skin?${inBook}&skin_theme=${skin}`),
    ],
  }
}

const buyer = await registerWith(400)
await buyer.exchange('cheese_bakery')

test.each([
  ['a classic one', 'cherry', 200, 'cherry'],
  ['one with a companion', 'omni_dance', 200, 'omni_dance'],
  ['one that was bought', 'cheese_bakery', 200, 'cheese_bakery'],
  ['one under its former id', 'dog', 200, 'cat_cafe'],
  ['one that costs points', 'deep_ocean', 403, 'space'],
  ['one that nobody knows', 'ink', 404, 'space'],
  ["somebody's own work", `usr_${'a'.repeat(32)}`, 404, 'space'],
])('%s: who may wear what', async (_, skin, status, worn) => {
  for (const choose of buyer.ways) {
    await buyer.ways[0]!('space')
    expect((await choose(skin)).status).toBe(status)
    expect(await buyer.worn()).toBe(worn)
  }
})

test('what always took a choice back still does', async () => {
  const [, change, choose] = buyer.ways
  for (const nothing of ['default', 'purple']) {
    expect((await choose!(nothing)).status).toBe(200)
    expect(await buyer.worn()).toBe(nothing)
  }
  expect((await change!('')).status).toBe(200)
  expect(await buyer.worn()).toBe('')
})

test('a skin is paid for once, also when the answer is lost or the button pressed twice', async () => {
  const lin = await registerWith(1000)
  const answers = [await lin.exchange('deep_ocean', 'first'), await lin.exchange('deep_ocean', 'first')]
  expect(answers.map(({ body }) => body.points)).toEqual([520, 520])
  const more = await Promise.all([lin.exchange('deep_ocean'), lin.exchange('deep_ocean', 'another')])
  expect(more.map(({ status }) => status)).toEqual([200, 200])
  expect(more[0].body.message).toContain('没有再扣积分')
  expect(await lin.balance()).toBe(520)

  const owned = (await lin.get('/api/skins')).body.data.filter(
    (skin: any) => skin.is_owned && skin.points_price,
  )
  expect(owned).toMatchObject([{ id: 'deep_ocean', permanent_points_price: 480 }])
})

test.each([
  ['deep_ocean', 409, '还差 1 积分'],
  ['cherry', 409, '不用积分兑换'],
  ['ink', 404, '没有找到'],
])('nobody pays for %s who can not have it so', async (skin, status, reason) => {
  const lin = await registerWith(479)
  expect(await lin.exchange(skin)).toMatchObject({
    status,
    body: { detail: expect.stringContaining(reason) },
  })
  expect(await lin.balance()).toBe(479)
})

test('the list has every skin once, from wherever it goes on', async () => {
  const idsFrom = async (offset: number) =>
    (await buyer.get(`/api/skins?offset=${offset}`)).body.data.map(({ id }: { id: string }) => id)
  const ids = builtinSkins.map(({ id }) => id)
  expect(await idsFrom(0)).toEqual(ids)
  expect(await idsFrom(25)).toEqual(ids.slice(25))
  expect((await buyer.get('/api/skins')).body.has_more).toBe(false)
})
