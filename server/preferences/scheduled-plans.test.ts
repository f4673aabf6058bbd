import { expect, test } from 'vitest'
import { startHousehold } from '../testing/household'

const PATH = '/api/preferences/scheduled-plans'

const household = await startHousehold()

test('a list built on an older one does not replace what another device has sent', async () => {
  const person = await household.register()
  const put = (plans: unknown, version: string) =>
    household.call('PUT', `${PATH}?book_id=${person.bookId}`, plans, {
      authorization: `Bearer ${person.token}`,
      'if-match': version,
    })
  const read = () => person.get(`${PATH}?book_id=${person.bookId}`)
  const { body, headers } = await read()
  const version = headers.get('etag')!
  expect(body).toEqual([])

  expect(await put([{ id: 'rent' }], version)).toMatchObject({ status: 200, body: [{ id: 'rent' }] })
  expect(await put([{ id: 'salary' }], version)).toMatchObject({ status: 412 })
  expect((await read()).body).toEqual([{ id: 'rent' }])
})

test.each([
  ['weakens', (version: string) => `W/${version}`],
  ['marks', (version: string) => version.replace(/"$/, '-gzip"')],
])('a proxy that compresses the list and %s its name holds up no change', async (_, rename) => {
  const person = await household.register()
  const path = `${PATH}?book_id=${person.bookId}`
  const version = (await person.get(path)).headers.get('etag')!
  const headers = { authorization: `Bearer ${person.token}`, 'if-match': rename(version) }
  expect(await household.call('PUT', path, [{ id: 'rent' }], headers)).toMatchObject({ status: 200 })
})
