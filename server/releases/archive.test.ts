import { readdirSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import type { ReleaseFields } from '@/protocol/console/releases'
import type { AppVersionRecord } from '@/protocol/releases'
import { openConsole } from '../testing/console'
import { startHousehold } from '../testing/household'
import { packageForm } from '../testing/package-form'

vi.spyOn(process.stdout, 'write').mockReturnValue(true)

const ROOT = '/api/admin/versions'
const MINUTE = 60_000
const household = await startHousehold()
const operator = await openConsole(household)
await operator.unlock()

const list = async (): Promise<AppVersionRecord[]> => (await operator.get(ROOT)).body
const change = (method: string, { id }: { id: number }, body?: object) =>
  household.call(method, `${ROOT}/${id}`, body, operator.headers)
const packages = () =>
  readdirSync(join(household.dataFolder, 'packages')).filter((name) => name !== 'arriving')
const arriving = () => readdirSync(join(household.dataFolder, 'packages/arriving'))
const statusOf = async (path: string) => (await household.call('GET', path)).status

async function upload(fields?: Parameters<typeof packageForm>[0]) {
  const reply = await fetch(`${household.address()}${ROOT}/upload-apk`, {
    method: 'POST',
    headers: operator.headers,
    body: packageForm(fields),
  })
  return { status: reply.status, body: await reply.json() }
}

async function offeredTo(platform: string) {
  const path = `/api/system/version/check?current_code=351&platform=${platform}`
  return (await household.call('GET', path)).body.has_update as boolean
}

const draft = (fields: Partial<ReleaseFields> = {}) => ({
  version_code: 360,
  version_name: 'v2.0.145',
  platform: 'web',
  file_size: '',
  title: '',
  download_url: 'https://hehe.example/',
  backup_download_url: '',
  release_notes: '',
  is_force: 0,
  is_published: 0,
  ...fields,
})

const add = async (fields: Partial<ReleaseFields>) => (await operator.post(ROOT, draft(fields))).status

test('the release that a server comes with can be changed, withdrawn and published again', async () => {
  const [own] = await list()
  for (const fields of [{ title: '我们家的账本' }, { is_published: 0 }, {}]) {
    expect((await change('PUT', own!, { ...own, ...fields })).status).toBe(200)
  }
  expect(await list()).toEqual([own])
  expect(await add({ download_url: '' })).toBe(422)
})

test('one package is offered to both kinds of phones, and goes with the last release that names it', async () => {
  expect((await upload()).status).toBe(200)
  const [android, harmony] = await list()
  expect([android, harmony]).toMatchObject([
    { platform: 'android', version_code: 352, is_published: 1, file_size: '0.0 MB' },
    { platform: 'harmonyos', version_code: 352, is_published: 1, download_url: android!.download_url },
  ])
  expect(await Promise.all(['android', 'harmonyos', 'windows'].map(offeredTo))).toEqual([true, true, false])

  for (const path of [android!.download_url, `/download/${encodeURIComponent('禾禾记账.apk')}`]) {
    const { status, headers } = await household.call('GET', path)
    expect([
      status,
      ...['content-type', 'content-disposition', 'x-content-type-options'].map((name) => headers.get(name)),
    ]).toEqual([200, 'application/vnd.android.package-archive', 'attachment', 'nosniff'])
  }
  expect(await statusOf(`${android!.download_url}.json`)).toBe(404)
  expect(await statusOf('/download/..%2fledger.db')).toBe(404)

  await upload({ title: '换了包' })
  const replaced = (await list()).filter(({ version_code }) => version_code === 352)
  expect(replaced.map(({ title }) => title)).toEqual(['换了包', '换了包'])
  expect(packages()).toHaveLength(2)
  expect(await statusOf(android!.download_url)).toBe(404)

  await change('DELETE', replaced[0]!)
  expect(await statusOf(replaced[0]!.download_url)).toBe(200)
  await change('DELETE', replaced[1]!)
  expect(packages()).toEqual([])
})

test('a release for phones goes public with the package that was uploaded for it, and with no other', async () => {
  await upload({ platform: 'android' })
  const [release] = await list()
  const save = async (changed: Partial<AppVersionRecord>) =>
    (await change('PUT', release!, { ...release, ...changed })).status

  expect(await save({ is_published: 0 })).toBe(200)
  expect(await offeredTo('android')).toBe(false)
  expect(await save({ title: '再次上架' })).toBe(200)
  expect(await offeredTo('android')).toBe(true)
  for (const other of [{ version_code: 353 }, { platform: 'all' }, { download_url: '/download/other.apk' }]) {
    expect(await save(other)).toBe(422)
  }
  expect((await list())[0]).toEqual({ ...release, title: '再次上架' })

  for (const platform of ['android', 'harmonyos', 'all']) {
    const { version_code, download_url } = release!
    expect(await add({ platform, version_code, download_url, is_published: 1 }), platform).toBe(422)
    expect(await add({ platform }), platform).toBe(200)
  }
  for (const platform of ['web', 'windows', 'mp-weixin']) {
    expect(await add({ platform, is_published: 1 }), platform).toBe(200)
  }
  expect(await add({ version_code: 1e308 })).toBe(422)
  expect((await change('DELETE', { id: 999 })).status).toBe(404)
})

test.each<[string, Parameters<typeof packageForm>[0], number]>([
  ['no package', { file: undefined }, 422],
  ['a text', { file: new Blob(['PK\x05\x06']) }, 422],
  ['an archive of something else', { file: new Blob([zipSync({ 'skin.json': strToU8('{}') })]) }, 422],
  ['no evidence', { installation_evidence: undefined }, 422],
  ['evidence that is no object', { installation_evidence: '[1]' }, 422],
  ['evidence that is cut off', { installation_evidence: '{"a": ' }, 422],
  ['evidence of a megabyte', { installation_evidence: `{"a": 1${'\n'.repeat(2 ** 20 - 8)}}` }, 200],
  ['no code', { version_code: '0' }, 422],
  ['no name', { version_name: '' }, 422],
  ['a desktop', { platform: 'windows' }, 422],
  ['a name that is a path', { version_name: '../../v3' }, 200],
])('%s gets the answer that it should', async (_, fields, status) => {
  const before = packages().length
  const reply = await upload({ version_code: '400', ...fields })
  expect(reply.status).toBe(status)
  await vi.waitFor(() => expect(arriving()).toEqual([]))
  if (status === 422) {
    expect(reply.body.detail).toMatch(/[一-龥]/)
    expect(packages()).toHaveLength(before)
  }
})

/** Begins to send something, and never comes to an end. */
function sendSlowly(path: string, head: object, beginning: string) {
  const { hostname, port } = new URL(household.address())
  const line = connect(Number(port), hostname)
  const lines = Object.entries({ host: hostname, 'content-length': 9_000, ...head })
  line.write(`POST ${path} HTTP/1.1\r\n${lines.map(([name, value]) => `${name}: ${value}\r\n`).join('')}\r\n`)
  line.write(beginning)
  line.on('error', () => {})
  return line
}

const sendPackageSlowly = () =>
  sendSlowly(
    `${ROOT}/upload-apk`,
    { ...operator.headers, 'content-type': 'multipart/form-data; boundary=x' },
    '--x\r\ncontent-disposition: form-data; name="file"; filename="a.apk"\r\n\r\nPK',
  )

test('nothing is left of a package whose line broke', async () => {
  const line = sendPackageSlowly()
  await vi.waitFor(() => expect(arriving()).toHaveLength(1))
  line.destroy()
  await vi.waitFor(() => expect(arriving()).toEqual([]))
})

test('a package may take an hour to arrive, and anything else two minutes', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const login = sendSlowly('/api/auth/login', { 'content-type': 'application/json' }, '{"username": ')
  const apk = sendPackageSlowly()
  await vi.waitFor(() => expect(arriving()).toHaveLength(1))
  vi.advanceTimersByTime(2 * MINUTE)
  await vi.waitFor(() => expect(login.closed).toBe(true))
  expect(apk.closed).toBe(false)
  vi.advanceTimersByTime(58 * MINUTE)
  await vi.waitFor(() => expect([apk.closed, arriving()]).toEqual([true, []]))
  vi.useRealTimers()
})
