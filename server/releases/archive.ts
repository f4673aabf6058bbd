import { formatLocalDate } from '@/ledger/calendar'
import type { ReleaseFields } from '@/protocol/console/releases'
import type { AppVersionRecord } from '@/protocol/releases'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'

// All releases, also those that nobody is offered yet.

/** What nobody installs from a package. A record for `all` is for phones, too. */
const WITHOUT_PACKAGE = ['web', 'windows', 'mp-weixin']

const FIELDS: (keyof ReleaseFields)[] = [
  'version_code',
  'version_name',
  'platform',
  'file_size',
  'title',
  'download_url',
  'backup_download_url',
  'release_notes',
  'is_force',
  'is_published',
]

const INSERT = `INSERT INTO releases (${FIELDS}, created_at, release_date)
  VALUES (${FIELDS.map((field) => `@${field}`)}, @created_at, @release_date) RETURNING *`

const UPDATE = `UPDATE releases SET ${FIELDS.map((field) => `${field} = @${field}`)} WHERE id = @id RETURNING *`

export const listArchive = (database: Database): AppVersionRecord[] =>
  database.all('SELECT * FROM releases ORDER BY version_code DESC, platform, id')

export function findRelease(database: Database, id: string): AppVersionRecord {
  const release = database.get<AppVersionRecord>('SELECT * FROM releases WHERE id = ?', id)
  if (!release) throw new Refusal(404, '这个版本已经不在了，请刷新列表')
  return release
}

export function addRelease(database: Database, fields: ReleaseFields): AppVersionRecord {
  if (!fields.download_url) throw new Refusal(422, '请完整填写版本号、版本名与下载链接')
  const release = insert(database, fields)
  requirePackage(database, release)
  return release
}

/** A package was uploaded for one release: with another code, platform or address, the release has none. */
export function changeRelease(
  database: Database,
  former: AppVersionRecord,
  fields: ReleaseFields,
): AppVersionRecord {
  const release = database.get<AppVersionRecord>(UPDATE, { ...fields, id: former.id })!
  const isSame = (['version_code', 'platform', 'download_url'] as const).every(
    (field) => release[field] === former[field],
  )
  if (!isSame) database.run('DELETE FROM packages WHERE release_id = ?', release.id)
  // The release that a new server comes with tells what runs there, and offers nothing.
  if (former.download_url || release.download_url) requirePackage(database, release)
  return release
}

export const deleteRelease = (database: Database, { id }: AppVersionRecord) =>
  database.run('DELETE FROM releases WHERE id = ?', id)

/** Offers a package to the phones that it was made for. It takes the place of one with the same code. */
export function publishPackage(database: Database, name: string, fields: ReleaseFields) {
  const platforms = fields.platform === 'all' ? ['android', 'harmonyos'] : [fields.platform]
  for (const platform of platforms) {
    database.run(
      'DELETE FROM releases WHERE version_code = ? AND platform = ?',
      fields.version_code,
      platform,
    )
    const { id } = insert(database, { ...fields, platform })
    database.run('INSERT INTO packages (release_id, name) VALUES (?, ?)', id, name)
  }
}

const insert = (database: Database, fields: ReleaseFields) =>
  database.get<AppVersionRecord>(INSERT, {
    ...fields,
    created_at: new Date().toISOString(),
    release_date: formatLocalDate(),
  })!

function requirePackage(database: Database, { id, platform, is_published }: AppVersionRecord) {
  if (!is_published || WITHOUT_PACKAGE.includes(platform)) return
  if (database.get('SELECT 1 FROM packages WHERE release_id = ?', id)) return
  throw new Refusal(422, '手机版本要用已签名的安装包上架：请通过安装包上传发布')
}
