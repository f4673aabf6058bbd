/*
 * Checks the rules for releases without mounting a page: how the next one is numbered, which one
 * counts as published, what the filters find, which day is shown and where a link leads. Most of
 * it is tables, with the input first and the expected result last. `release` makes a published
 * Android release, so a case names only the fields it is about.
 */
import { expect, test } from 'vitest'
import type { AppVersionRecord } from '@/protocol/releases'
import { parsePublishedVersion, pickLatestPublishedVersion } from '../../frame/published-version'
import { newForm } from './release-form'
import { filterReleases, formatVersionDate, packageAddress, type ReleaseFilters } from './release-list'
import { nextEntry, nextPackage } from './release-numbers'

/**
 * Some fields of a record are left out here, hence the cast. `fields` is spread last so that it
 * wins over the defaults.
 */
const release = (version_code: number, version_name: string, fields: Partial<AppVersionRecord> = {}) =>
  ({
    id: version_code,
    version_code,
    version_name,
    platform: 'android',
    title: '',
    release_notes: '',
    is_force: 0,
    is_published: 1,
    created_at: '',
    release_date: '',
    ...fields,
  }) as AppVersionRecord

// The present version, 351 named v2.0.136, takes part even in an empty archive, so 230 changes
// nothing. By hand the digits of the code make the name: 352 gives v3.5.2. A package counts up the
// last number of the newest name, and a name without numbers gives way to the present one. In
// `v2.05.09 beta 1.2.3` the first three numbers count, and 09 is read as 9. Of two equal codes the
// first is followed.
test.each<[string, ReturnType<typeof release>[], entered: string, uploaded: string]>([
  ['an empty archive', [], '352 v3.5.2', '352 v2.0.137'],
  ['older ones alone', [release(230, 'v2.2.9')], '352 v3.5.2', '352 v2.0.137'],
  ['400 named v2.2.9', [release(100, 'v9.9.9'), release(400, 'v2.2.9')], '401 v4.0.1', '401 v2.2.10'],
  ['1233 without a number', [release(1233, '春节版')], '1234 v12.3.4', '1234 v2.0.137'],
  ['361 named v2.05.09', [release(361, '禾禾 v2.05.09 beta 1.2.3')], '362 v3.6.2', '362 v2.5.10'],
  ['two of one code', [release(900, 'v1.0.1'), release(900, 'v3.0.1')], '901 v9.0.1', '901 v1.0.2'],
])('after %s comes %s by hand, and %s as a package', (_, releases, ...expected) => {
  const next = [nextEntry(releases), nextPackage(releases)]
  expect(next.map(({ version_code, version_name }) => `${version_code} ${version_name}`)).toEqual(expected)
})

// Flag and code may come as text, and the name loses its blanks and its leading v. Nothing is
// known of a draft, of a code that is not a whole number above 0, or of a name with nothing after
// the v.
test.each([
  [
    { is_published: '1', version_code: '0012', version_name: ' V1.2.3 ' },
    { name: '1.2.3', code: 12 },
  ],
  [
    { is_published: true, version_code: 400, version_name: 'v2.1.0' },
    { name: '2.1.0', code: 400 },
  ],
  [{ is_published: 0, version_code: 400, version_name: 'v2.1.0' }, undefined],
  [{ is_published: 1, version_code: 2.5, version_name: 'v2' }, undefined],
  [{ is_published: 1, version_code: '12a', version_name: 'v2' }, undefined],
  [{ is_published: 1, version_code: 0, version_name: 'v2' }, undefined],
  [{ is_published: 1, version_code: 2, version_name: 'v' }, undefined],
  [null, undefined],
])('of %o people know %o', (record, published) => {
  expect(parsePublishedVersion(record)).toEqual(published)
})

test('the newest release that is offered counts, and of two the first', () => {
  // Has the highest code and still loses to 300, because it is not offered.
  const draft = release(400, 'v4', { is_published: 0 })
  expect(
    pickLatestPublishedVersion([release(2, 'v2'), draft, release(300, 'v3'), release(300, 'v5')]),
  ).toEqual({
    name: '3',
    code: 300,
  })
  expect(pickLatestPublishedVersion([draft])).toBeUndefined()
})

// The codes found keep the order of the list. A keyword is looked for in the code as well, which
// is how 23 finds 230. `force` asks for the flag alone, so it finds 204 although that is a draft.
test.each<[Partial<ReleaseFilters>, number[]]>([
  [{}, [230, 204, 203]],
  [{ keyword: ' V2.0 ' }, [204, 203]],
  [{ keyword: '23' }, [230]],
  [{ keyword: '火锅' }, [203]],
  [{ platform: 'windows' }, [203]],
  [{ status: 'published' }, [230]],
  [{ status: 'draft' }, [204, 203]],
  [{ status: 'force' }, [204]],
  [{ status: 'force', keyword: '230' }, []],
])('%o finds %o', (filters, found) => {
  const releases = [
    release(230, 'v3.3.0', { platform: 'all' }),
    release(204, 'v2.0.4', { is_force: 1, is_published: 0 }),
    release(203, 'v2.0.3', { platform: 'windows', is_published: 0, release_notes: '✨ 火锅\n⚡ 更快' }),
  ]
  // These defaults let every release through.
  const chosen = { keyword: '', platform: 'all', status: 'all', ...filters } as const
  expect(filterReleases(releases, chosen).map(({ version_code }) => version_code)).toEqual(found)
})

test('a release without a time of its own shows its day', () => {
  // `soon` is no time, so the second release falls back on its day.
  expect(formatVersionDate(release(1, 'v1', { created_at: '2027-01-09T20:14:00' }))).toBe('2027-01-09 20:14')
  expect(formatVersionDate(release(1, 'v1', { created_at: 'soon', release_date: '2027-01-09' }))).toBe(
    '2027-01-09',
  )
})

// Browsers read two slashes, or a slash and a backslash, as the start of another host. Such an
// address is no path of our server and gives no link.
test.each([
  ['/download/禾禾记账.apk', 'https://hehe.example/download/%E7%A6%BE%E7%A6%BE%E8%AE%B0%E8%B4%A6.apk'],
  ['https://files.example/hehe.apk', 'https://files.example/hehe.apk'],
  ['//files.example/hehe.apk', ''],
  ['/\\files.example/hehe.apk', ''],
  ['javascript:alert(1)', ''],
  ['', ''],
])('%s opens %s', (url, address) => {
  expect(packageAddress(url, 'https://hehe.example')).toBe(address)
})

// On another device localhost would mean that device itself, so only the path is proposed there.
// Both download fields start with the same address.
test.each([
  ['https://hehe.example', 'https://hehe.example/download/禾禾记账.apk'],
  ['http://localhost:8008', '/download/禾禾记账.apk'],
])('a release entered at %s proposes %s', (origin, download_url) => {
  expect(newForm([], origin)).toMatchObject({ download_url, backup_download_url: download_url })
})
