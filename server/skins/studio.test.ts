import { expect, test, vi } from 'vitest'
import { asset, png, testPackage } from '@/ledger/skins/package/test-packages'
import { validateSkinPackage } from '@/ledger/skins/package/validate'
import { writeSkinZip } from '@/ledger/skins/package/zip/write-skin-zip'
import type { SkinWorkState } from '@/protocol/skins'
import { openConsole } from '../testing/console'
import { startHousehold, type Person } from '../testing/household'

vi.spyOn(process.stdout, 'write').mockReturnValue(true)

const household = await startHousehold()
const operator = await openConsole(household)
const author = await household.register()
const reader = await household.register()

const WORKS = '/api/skin-studio/packages'

let number = 0
/** Something that nobody has uploaded yet. */
const freshPackage = ({ manifest, ...others }: Parameters<typeof testPackage>[0] = {}) =>
  testPackage({ manifest: { id: `work-${++number}`, ...manifest }, ...others })

async function upload(person: Person, skin: unknown = freshPackage()): Promise<string> {
  return (await person.post(WORKS, skin)).body.data.id
}

const STEPS = {
  submit: (id: string) => author.post(`${WORKS}/${id}/submit`),
  withdraw: (id: string) => author.delete(`${WORKS}/${id}`),
  approve: (id: string) => review(id, 'approve'),
  reject: (id: string) => review(id, 'reject'),
  disable: (id: string) => review(id, 'disable'),
}
type Step = keyof typeof STEPS

const review = (id: string, action: string, note = '') =>
  operator.post(`/api/admin/skin-studio/packages/${id}/review`, { action, note })

const WAYS: Record<SkinWorkState, Step[]> = {
  private: [],
  pending: ['submit'],
  approved: ['submit', 'approve'],
  rejected: ['submit', 'reject'],
  disabled: ['disable'],
  withdrawn: ['withdraw'],
}

async function bringTo(state: SkinWorkState) {
  const id = await upload(author)
  for (const step of WAYS[state]) await STEPS[step](id)
  return id
}

const stateOf = async (id: string) =>
  (await author.get(WORKS)).body.data.find((work: { id: string }) => work.id === id).state

test.each<[SkinWorkState, Partial<Record<Step, SkinWorkState>>, readers: string]>([
  ['private', { submit: 'pending', disable: 'disabled', withdraw: 'withdrawn' }, 'author, operator'],
  [
    'pending',
    { approve: 'approved', reject: 'rejected', disable: 'disabled', withdraw: 'withdrawn' },
    'author, operator',
  ],
  ['approved', { disable: 'disabled', withdraw: 'withdrawn' }, 'author, operator, reader'],
  ['rejected', { submit: 'pending', disable: 'disabled', withdraw: 'withdrawn' }, 'author, operator'],
  ['disabled', { withdraw: 'withdrawn' }, ''],
  ['withdrawn', {}, ''],
])(
  'a work that is %s: what can become of it, and who may read and wear it',
  async (state, steps, readers) => {
    const id = await bringTo(state)
    for (const [person, { get, post }] of Object.entries({ author, operator, reader })) {
      const status = readers.includes(person) ? 200 : 404
      expect((await get(`${WORKS}/${id}`)).status, `${person} reads it`).toBe(status)
      expect((await post(`/api/skins/${id}/apply`)).status, `${person} wears it`).toBe(status)
    }
    for (const step of Object.keys(STEPS) as Step[]) {
      const work = await bringTo(state)
      expect((await STEPS[step](work)).status, step).toBe(steps[step] ? 200 : 409)
      expect(await stateOf(work), step).toBe(steps[step] ?? state)
    }
  },
)

test("nobody submits or withdraws another one's work", async () => {
  const id = await bringTo('private')
  expect((await reader.post(`${WORKS}/${id}/submit`)).status).toBe(404)
  expect((await reader.delete(`${WORKS}/${id}`)).status).toBe(404)
})

const wornBy = async ({ get, bookId }: Person) =>
  (await get(`/api/preferences?book_id=${bookId}`)).body.skin_theme

test.each<Step>(['withdraw', 'disable'])('%s: whoever wears the skin gets the default one', async (step) => {
  const id = await bringTo('approved')
  await reader.post(`/api/skins/${id}/apply`)
  await author.post('/api/skins/cherry/apply')
  expect(await wornBy(reader)).toBe(id)

  await STEPS[step](id)
  expect(await wornBy(reader)).toBe('amber_gold')
  expect(await wornBy(author)).toBe('cherry')
})

test('the skins of somebody who is deleted go with them', async () => {
  const leaver = await household.register()
  const id = await upload(leaver)
  await leaver.post(`${WORKS}/${id}/submit`)
  await STEPS.approve(id)
  await reader.post(`/api/skins/${id}/apply`)
  expect(await wornBy(reader)).toBe(id)
  const removal = `/api/admin/users/${leaver.user.id}?confirm_text=confirm&purge=true`
  await household.call('DELETE', removal, undefined, operator.headers)
  expect(await wornBy(reader)).toBe('amber_gold')
})

test('a version holds what it once held, and comes back only by a new review', async () => {
  const skin = freshPackage()
  const id = await upload(author, skin)
  for (const step of ['submit', 'approve'] as const) await STEPS[step](id)
  expect(await upload(author, skin)).toBe(id)
  expect(await stateOf(id)).toBe('approved')

  const changed = { ...skin, theme: { isDark: true } }
  for (const step of ['disable', 'withdraw'] as const) {
    await STEPS[step](id)
    expect((await author.post(WORKS, changed)).status).toBe(409)
    expect(await upload(author, skin)).toBe(id)
    expect(await stateOf(id)).toBe('private')
    expect((await author.get(`${WORKS}/${id}`)).body.data.package.manifest).toMatchObject(skin.manifest)
  }
  // Somebody else may call a work the same.
  expect(await upload(reader, changed)).not.toBe(id)
})

test('an author has room for fifty versions, and withdrawing one makes some', async () => {
  const busy = await household.register()
  const ids = []
  for (let count = 1; count <= 50; count++) ids.push(await upload(busy))
  expect(await busy.post(WORKS, freshPackage())).toMatchObject({
    status: 413,
    body: { detail: expect.stringContaining('50') },
  })
  await busy.delete(`${WORKS}/${ids[0]}`)
  expect((await busy.post(WORKS, freshPackage())).status).toBe(200)
})

test('an upload is an archive or JSON, of two megabytes at most, and in order', async () => {
  const send = (type: string, body: BodyInit) =>
    fetch(`${household.address()}/api/v1/skin-studio/packages`, {
      method: 'POST',
      headers: { authorization: `Bearer ${author.token}`, 'content-type': type },
      body,
    })
  const archive = writeSkinZip(await validateSkinPackage(freshPackage()))
  expect((await send('application/zip', archive)).status).toBe(200)
  expect((await send('application/zip', archive.slice(1))).status).toBe(422)
  expect((await send('application/zip', new Uint8Array(2 ** 21 + 1))).status).toBe(413)
  expect((await send('application/json', `"${' '.repeat(2 ** 21)}"`)).status).toBe(413)
  expect(await author.post(WORKS, freshPackage({ script: '' }))).toMatchObject({
    status: 422,
    body: { detail: '请选择 hehe-skin/v1 格式的皮肤包' },
  })
})

test('the gallery has all public works at once, the newest first', async () => {
  const busyAuthor = await household.register()
  const ids: string[] = []
  for (let made = 0; made < 25; made++) {
    const id = await upload(busyAuthor)
    await busyAuthor.post(`${WORKS}/${id}/submit`)
    await STEPS.approve(id)
    ids.unshift(id)
  }
  const { data, has_more } = (await reader.get('/api/skins', { 'x-hehe-skin-schema': '1' })).body
  const made = data.filter(({ category }: { category: string }) => category === 'community')
  expect(made.slice(0, 25).map(({ id }: { id: string }) => id)).toEqual(ids)
  expect(has_more).toBe(false)
})

test('the gallery shows public works with their pictures, which can do nothing', async () => {
  const pictures = { 'images/a.png': asset(png(1, 1)), 'images/b.png': asset(png(2, 2)) }
  const id = await upload(
    author,
    freshPackage({ theme: { isDark: true, headerBgImage: 'images/b.png' }, assets: pictures }),
  )
  const picture = `/api/skins/${id}/preview`
  expect((await household.call('GET', picture)).status).toBe(404)
  for (const step of ['submit', 'approve'] as const) await STEPS[step](id)

  const list = async (headers = {}) =>
    (await reader.get('/api/skins', headers)).body.data.find((skin: { id: string }) => skin.id === id)
  expect(await list({ 'x-hehe-skin-schema': '1' })).toMatchObject({
    category: 'community',
    is_owned: false,
    preview_url: picture,
    package_version: '1.0.0',
  })
  expect(await list()).toBeUndefined()

  const shown = await fetch(household.address() + picture)
  expect(Object.fromEntries(shown.headers)).toMatchObject({
    'content-type': 'image/png',
    'content-security-policy': "default-src 'none'; sandbox",
    'x-content-type-options': 'nosniff',
  })
  expect(Buffer.from(await shown.arrayBuffer()).toString('latin1')).toBe(png(2, 2))
})

const find = async (query: string) => {
  const { body } = await operator.get(`/api/admin/skin-studio/packages?${query}`)
  return [body.data.map(({ id }: { id: string }) => id), body.total, body.total_pages]
}

test('operators find works by state and name, those that wait first, and their author reads why', async () => {
  const first = await upload(author, freshPackage({ manifest: { name: 'Wool 一' } }))
  const second = await upload(author, freshPackage({ manifest: { name: 'wool 二' } }))
  await STEPS.submit(first)
  expect(await find('state=all&keyword=WOOL')).toEqual([[first, second], 2, 1])
  expect(await find('state=all&keyword=wool&page=2&page_size=1')).toEqual([[second], 2, 2])
  expect(await find('state=all&keyword=wool&page=3&page_size=1')).toEqual([[second], 2, 2])
  expect(await find('state=pending&keyword=wool')).toEqual([[first], 1, 1])
  expect(await find('state=pending&keyword=%25')).toEqual([[], 0, 1])

  await review(first, 'reject', '右侧太亮')
  expect((await author.get(WORKS)).body.data).toContainEqual(
    expect.objectContaining({ id: first, state: 'rejected', review_note: '右侧太亮' }),
  )
  await STEPS.submit(first)
  await review(first, 'approve', '右侧太亮')
  expect((await author.get(WORKS)).body.data).toContainEqual(
    expect.objectContaining({ id: first, state: 'approved', review_note: '' }),
  )
})
