import { expect, test, vi } from 'vitest'
import { openConsole } from '../testing/console'
import { startHousehold, type Person } from '../testing/household'

vi.spyOn(process.stdout, 'write').mockReturnValue(true)

const household = await startHousehold()
const operator = await openConsole(household)
const SKINS = '/api/admin/skins'

const switchTo = (skin: string, is_enabled: 0 | 1) =>
  household.call('PATCH', `${SKINS}/${skin}/status`, { is_enabled }, operator.headers)
const wear = ({ post }: Person, skin: string) => post(`/api/skins/${skin}/apply`)
const wornBy = async ({ get, bookId }: Person) =>
  (await get(`/api/preferences?book_id=${bookId}`)).body.skin_theme
const grant = (skin: string, user_identifier: string) =>
  operator.post(`${SKINS}/${skin}/grant`, { user_identifier, reason: '生日礼物' })
const holdersOf = async (skin: string, query = '') =>
  (await operator.get(`${SKINS}/${skin}/stats${query}`)).body
const inLibrary = async (skin: string) =>
  (await operator.get(SKINS)).body.data.find(({ id }: { id: string }) => id === skin)

test('nobody wears or chooses a skin that is off, until it is on again', async () => {
  const lin = await household.register()
  const mama = await household.register()
  await wear(lin, 'matcha')
  await wear(mama, 'cherry')
  expect(await inLibrary('matcha')).toMatchObject({ is_enabled: 1, total_wearers: 1, total_granted: 1 })

  expect((await switchTo('matcha', 0)).status).toBe(200)
  expect(await inLibrary('matcha')).toMatchObject({ is_enabled: 0, total_wearers: 0 })
  expect([await wornBy(lin), await wornBy(mama)]).toEqual(['amber_gold', 'cherry'])
  expect((await wear(lin, 'matcha')).status).toBe(403)
  const offered = async () => (await lin.get('/api/skins')).body.data.map(({ id }: { id: string }) => id)
  expect(await offered()).not.toContain('matcha')

  await switchTo('matcha', 1)
  expect(await offered()).toContain('matcha')
  expect((await wear(lin, 'matcha')).status).toBe(200)
  expect((await switchTo('amber_gold', 0)).status).toBe(409)
})

test('a skin is granted once, by any name of the person, and goes back with what it gave', async () => {
  const lin = await household.register()
  expect((await wear(lin, 'deep_ocean')).status).toBe(403)
  for (const name of [lin.user.id, ` ${lin.phone} `]) {
    expect((await grant('deep_ocean', name)).status).toBe(200)
  }
  await wear(lin, 'deep_ocean')
  const { skin, holders } = await holdersOf('deep_ocean')
  expect(skin).toEqual({ total_wearers: 1, active_holders: 1, total_holders: 1 })
  expect(holders).toMatchObject([
    { user_id: lin.user.id, obtain_type: 'ADMIN_GRANT', grant_reason: '生日礼物', is_wearing: true },
  ])

  const revoke = () => operator.post(`${SKINS}/ownership/${holders[0].ownership_id}/revoke`)
  expect((await revoke()).status).toBe(200)
  expect((await revoke()).status).toBe(404)
  expect(await wornBy(lin)).toBe('amber_gold')
  expect((await wear(lin, 'deep_ocean')).status).toBe(403)

  expect((await grant('deep_ocean', 'nobody')).status).toBe(404)
  expect((await grant('cherry', lin.user.id)).status).toBe(409)
})

test('beyond the last page of holders is the last one', async () => {
  const { page, total_pages, holders } = await holdersOf('omni_boy', '?page=9&page_size=2')
  expect(page).toBe(total_pages)
  expect(holders.length).toBeGreaterThan(0)
})
