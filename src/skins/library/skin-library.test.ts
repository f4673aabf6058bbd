/*
 * Exercises the store of installed skins and the reading of skin files, with real packages, a
 * database and canned server answers. The tests install under one account, switch accounts or
 * alter the stored record, and then look at both the list in the database and the skins registered
 * in memory. Those two are separate, so clearing the registered skins stands for a fresh start of
 * the page while the database keeps its packages.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { skinDigest } from '@/ledger/skins/package/digest'
import { asset, jpeg, testPackage } from '@/ledger/skins/package/test-packages'
import { validateSkinPackage } from '@/ledger/skins/package/validate'
import { writeSkinZip } from '@/ledger/skins/package/zip/write-skin-zip'
import { logout } from '@/link/login/change-login'
import { answerRequests, emptyDevice, refusal, signInHere } from '@/link/test-household'
import { answer, smallDatabase } from '@/platform/database'
import { clearCustomSkins, resolveSkin } from '@/ui/skins/skins'
import { parseSkinFile } from './skin-file'
import {
  ensureRemoteSkin,
  installSkinPackage,
  listInstalledSkins,
  removeInstalledSkin,
  restoreInstalledSkin,
} from './skin-library'

beforeEach(() => {
  emptyDevice()
  answerRequests({})
})
afterEach(clearCustomSkins)

/**
 * The prefix of a published skin and 32 hexadecimal digits.
 */
const PUBLISHED = `usr_${'0a'.repeat(16)}`
const named = (name: string) => validateSkinPackage(testPackage({ manifest: { name } }))
const install = async (name: string) => installSkinPackage(await named(name))
const namesHere = async () => (await listInstalledSkins()).map((skin) => skin.package.manifest.name)
/**
 * An id that isn't registered resolves to some other skin, so comparing the ids tells whether this
 * one is.
 */
const isKnown = (id: string) => resolveSkin(id).id === id

test('twelve skins fit on a device, and each only once', async () => {
  const ids: string[] = []
  for (let number = 1; number <= 12; number++) ids.push(await install(`${number}`))
  await expect(install('13')).rejects.toThrow('最多放 12 款')
  const sent = answerRequests({})
  await expect(ensureRemoteSkin(PUBLISHED)).rejects.toThrow('最多放 12 款')
  // The room is checked before the package is asked for, so a full device sends no request.
  expect(sent).toEqual([])
  // A local id comes from the digest of the content. The same package gets the same id and
  // overwrites its own record, which is allowed even with all 12 places taken.
  expect(await install('7')).toBe(ids[6])
  expect(await listInstalledSkins()).toHaveLength(12)

  await removeInstalledSkin(ids[0]!)
  await install('13')
  expect(await namesHere()).toContain('13')
})

test('everybody on the device has skins of their own', async () => {
  const id = await install('客人的')
  await signInHere()
  expect(await namesHere()).toEqual([])
  // The record is still there, but its key begins with the guest's scope and is not found under
  // the account's.
  expect(await restoreInstalledSkin(id)).toBe(false)
  logout()
  expect(await namesHere()).toEqual(['客人的'])
})

test('whoever signs in meanwhile does not get the skin of the one before', async () => {
  const skin = await named('客人的')
  // The call notes whose device it is before its first wait, so it begins as the guest. The
  // expectation is attached at once and awaited later, so that the sign-in falls in between and
  // the rejection is already being listened for.
  const refused = expect(installSkinPackage(skin)).rejects.toThrow('账号已切换')
  await signInHere()
  await refused
  expect(await namesHere()).toEqual([])
})

test('a stored package that somebody has changed is neither shown nor worn', async () => {
  const id = await install('静海')
  // Opens the library's own database by name, to change a record without going through its
  // validation.
  const library = smallDatabase('coinquill-skin-packages-v1', { packages: {} })
  await library('readwrite', async (transaction) => {
    const packages = transaction.objectStore('packages')
    const record = await answer(packages.get(`guest:${id}`))
    record.package.theme.headerBg = "url('https://example.com/a.png')"
    packages.put(record)
  })
  // Installing has registered the skin in memory. Without this the last check would find it there,
  // whatever the restore did.
  clearCustomSkins()
  expect(await namesHere()).toEqual([])
  await expect(restoreInstalledSkin(id)).rejects.toThrow('背景只支持')
  expect(isKnown(id)).toBe(false)
})

const published = async () => {
  const skin = await named('公开的')
  return { id: PUBLISHED, digest: await skinDigest(skin), package: skin }
}

test.each([
  ['is fetched once', async () => ({ data: await published() }), ''],
  [
    'is refused when it is another one',
    async () => ({ data: { ...(await published()), id: 'usr_' } }),
    '皮肤内容校验失败',
  ],
  [
    'is refused when something has changed',
    async () => ({ data: { ...(await published()), digest: '' } }),
    '皮肤内容校验失败',
  ],
  ['can be gone', () => refusal(404, { detail: '作品已下架' }), '作品已下架'],
])('a published skin %s', async (_, reply, sentence) => {
  await signInHere()
  const sent = answerRequests({ [`GET /api/skin-studio/packages/${PUBLISHED}`]: reply })
  // A refused package must leave nothing behind in the database either.
  if (sentence) {
    await expect(ensureRemoteSkin(PUBLISHED)).rejects.toThrow(sentence)
    expect(await namesHere()).toEqual([])
    return
  }
  await ensureRemoteSkin(PUBLISHED)
  // Forces the second call back to the database. The single request counted below shows that the
  // stored package was enough.
  clearCustomSkins()
  expect(await ensureRemoteSkin(PUBLISHED)).toBe(true)
  expect([isKnown(PUBLISHED), sent.length]).toEqual([true, 1])
})

const json = (skin: unknown) => JSON.stringify(skin)

test('a file can be an archive, or a text with the pictures in it', async () => {
  vi.stubGlobal('createImageBitmap', async () => ({ width: 300, height: 200, close() {} }))
  const skin = testPackage({ assets: { 'images/a.jpg': asset(jpeg(300, 200), 'image/jpeg') } })
  // A byte order mark in front, as some editors write it, must not spoil the JSON.
  const read = await parseSkinFile(new File([`\uFEFF${json(skin)}`], 'a.heheskin.json'))
  expect(read.assets).toEqual(skin.assets)
  // The file has no type, so its name alone marks it as an archive, in capitals too.
  expect(await parseSkinFile(new File([writeSkinZip(read)], 'A.ZIP'))).toEqual(read)
})

// The first content is one byte over 2 MiB. The second starts like an archive, but its name ends
// in .json, so it is parsed as text and fails there.
test.each([
  ['皮肤包不得超过 2 MiB', ' '.repeat(2 ** 21 + 1)],
  ['不是有效的 JSON', 'PK'],
  ['图片无法读取', json(testPackage({ assets: { 'images/a.jpg': asset(jpeg(), 'image/jpeg') } }))],
])('%s', async (sentence, content) => {
  vi.stubGlobal('createImageBitmap', () =>
    Promise.reject(new DOMException('The source could not be decoded.')),
  )
  await expect(parseSkinFile(new File([content], 'a.json'))).rejects.toThrow(sentence)
})
