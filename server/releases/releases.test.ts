/*
 * Tests the public release routes against one running household: which release a device is
 * offered, what the history lists, and how downloads are noted. The tests share its database and
 * run in order, so the first sees only the release that the server itself brings. Rows that these
 * routes cannot create are written, and noted downloads read, through a second connection to the
 * database file.
 */
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { expect, test } from 'vitest'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const openFile = () => new Sqlite(join(household.dataFolder, 'ledger.db'))
const ask = (path: string) => household.call('GET', `/api/system${path}`)

test('a new server knows the release that it runs', async () => {
  const { version } = (await ask('/health')).body
  const { has_update, latest_version } = (await ask('/version/check?current_code=0&platform=all')).body
  // 351 is above the 0 asked about, yet it is no update, because this release has no package to
  // download.
  expect([has_update, latest_version.version_name, latest_version.version_code]).toEqual([
    false,
    version,
    351,
  ])
  expect((await ask('/version/history')).body).toEqual([latest_version])
})

test('a newer release is offered to those for whom there is a package', async () => {
  const file = openFile()
  const publish = file.prepare(
    `INSERT INTO releases (version_code, version_name, platform, download_url, is_published, created_at, release_date)
     VALUES (?, 'v' || ?, ?, ?, ?, '', '')`,
  )
  // The routes only look at whether the address is empty, so no such file has to exist.
  const PACKAGE = '/download/hehe.apk'
  publish.run(360, 360, 'android', PACKAGE, 1)
  // The highest published code, but without a package: it must not hide the 362 that can be
  // installed.
  publish.run(363, 363, 'all', '', 1)
  publish.run(362, 362, 'harmonyos', PACKAGE, 1)
  publish.run(362, 362, 'android', PACKAGE, 1)
  publish.run(370, 370, 'android', PACKAGE, 0)

  // From 361, android gets 362, as an installable release sorts before the higher 363. From 362
  // nothing installable is newer, so 363 is shown without being offered. Windows matches only the
  // rows for `all`, and asking for `all` itself never counts as installable.
  const answers: Record<string, [hasUpdate: boolean, newest: number, platform: string]> = {
    'current_code=361&platform=android': [true, 362, 'android'],
    'current_code=362&platform=android': [false, 363, 'all'],
    'current_code=361&platform=harmonyos': [true, 362, 'harmonyos'],
    'current_code=351&platform=windows': [false, 363, 'all'],
    'current_code=0&platform=all': [false, 363, 'all'],
  }
  for (const [question, answer] of Object.entries(answers)) {
    const { has_update, latest_version } = (await ask(`/version/check?${question}`)).body
    expect([has_update, latest_version.version_code, latest_version.platform], question).toEqual(answer)
  }
  const history = (await ask('/version/history?platform=harmonyos')).body
  // Other platforms are listed too; the one asked for only decides between the two with code 362.
  // The unpublished 370 is absent.
  expect(history.map((release: any) => [release.version_code, release.platform])).toEqual([
    [363, 'all'],
    [362, 'harmonyos'],
    [362, 'android'],
    [360, 'android'],
    [351, 'all'],
  ])

  file.exec('UPDATE releases SET is_published = 0')
  file.close()
  expect((await ask('/version/check?current_code=0&platform=all')).body).toEqual({
    has_update: false,
    latest_version: null,
  })
})

// In turn: both values missing, a word for the code, a negative code, no platform. Only plain
// digits are turned into a number, so `-1` stays text and fails.
test.each(['', 'current_code=new&platform=all', 'current_code=-1&platform=all', 'current_code=351'])(
  'a check that says "%s" is told what it lacks',
  async (question) => {
    const { status, body } = await ask(`/version/check?${question}`)
    expect([status, body.detail]).toEqual([422, expect.stringMatching(/[一-龥]/)])
  },
)

test('a download is noted once, with whoever is signed in', async () => {
  const person = await household.register()
  const report = { platform: 'android', version_code: '362', user_agent: 'phone' }
  const path = '/api/system/version/download-track'
  const dead = { authorization: 'Bearer dead' }
  // The repeated report is answered with 200 like the first but adds no row, while another
  // platform does. A dead token counts as nobody instead of being refused.
  for (const download of [report, report, { ...report, platform: 'harmonyos' }]) {
    expect((await household.call('POST', path, download, dead)).status).toBe(200)
  }
  await person.post(path, { ...report, invite_code: 'FRIEND' })
  expect((await household.call('POST', path, { platform: 'android' })).status).toBe(422)

  const file = openFile()
  const noted = file.prepare('SELECT user_id, platform, invite_code FROM downloads ORDER BY id').raw().all()
  file.close()
  expect(noted).toEqual([
    [null, 'android', null],
    [null, 'harmonyos', null],
    [person.user.id, 'android', 'FRIEND'],
  ])
})

test('nobody fills the disk with downloads', async () => {
  const report = { platform: 'android', version_code: '362' }
  const send = async (user_agent: string, ip: string) => {
    const path = '/api/system/version/download-track'
    return (await household.call('POST', path, { ...report, user_agent }, { 'x-forwarded-for': ip })).status
  }
  // The number stands at the front of each `user_agent`, so the reports still differ after the cut
  // to 300 characters and none passes for a repetition.
  const answers = await Promise.all(
    Array.from({ length: 120 }, (_, phone) => send(`${phone} `.padEnd(1_000, 'x'), `2001:db8::${phone}`)),
  )
  // Of 120 reports 100 pass, although each has its own address: they share the first four groups,
  // and the limit counts them together. The next address differs in the fourth group and is let
  // in.
  expect(answers.filter((status) => status === 429)).toHaveLength(20)
  expect(await send('phone', '2001:db8:0:1::1')).toBe(200)

  const file = openFile()
  const [longest] = file.prepare('SELECT max(length(user_agent)) FROM downloads').raw().get() as [number]
  file.close()
  expect(longest).toBe(300)
})
