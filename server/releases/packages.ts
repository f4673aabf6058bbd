import { randomBytes } from 'node:crypto'
import { existsSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Database } from '../database/database'
import type { Household } from '../household'
import type { App } from '../requests/serve'
import type { Upload } from './read-upload'

/** Whoever asks for this one gets the newest that phones are offered. */
const NEWEST = '禾禾记账.apk'
const PACKAGE = /^hehe-[\w.-]+\.apk$/

const folderOf = ({ path }: Database) => join(dirname(path), 'packages')

/** Packages are for everybody, as the releases are: who cannot sign in may need another one. */
export function packageRoute(app: App, { database }: Household) {
  const folder = folderOf(database)
  app.route<{ Params: { name: string } }>({
    method: 'GET',
    url: '/download/:name',
    handler({ params }, reply) {
      const name = params.name === NEWEST ? findNewest(database) : params.name
      if (!name || !PACKAGE.test(name)) return reply.callNotFound()
      return reply.header('content-disposition', 'attachment').sendFile(name, folder)
    },
  })
}

const findNewest = (database: Database) =>
  database.get<{ name: string }>(
    `SELECT name FROM packages JOIN releases ON id = release_id
     WHERE is_published AND platform IN ('android', 'harmonyos') ORDER BY version_code DESC, platform LIMIT 1`,
  )?.name

/** Where packages lie until it is clear that they are any. What came only in part before the server stopped goes. */
export function openArrivals(database: Database): string {
  const arrivals = join(folderOf(database), 'arriving')
  rmSync(arrivals, { recursive: true, force: true })
  return arrivals
}

/** Takes a package in, with the proof that it can be installed, and gives its name. */
export function keepPackage(
  database: Database,
  path: string,
  { version_name, version_code, evidence }: Upload,
): string {
  const version = version_name.replace(/[^\w.-]/g, '').slice(0, 40)
  const name = `hehe-${version}-${version_code}-${randomBytes(4).toString('hex')}.apk`
  const place = join(folderOf(database), name)
  renameSync(path, place)
  writeFileSync(`${place}.json`, evidence)
  return name
}

/** Deletes the packages that no release names any more. */
export async function deleteUnnamed(database: Database) {
  const folder = folderOf(database)
  if (!existsSync(folder)) return
  const unnamed = readdirSync(folder).filter((name) => PACKAGE.test(name) && !isNamed(database, name))
  for (const name of unnamed.flatMap((each) => [each, `${each}.json`])) {
    await rm(join(folder, name), { force: true })
  }
}

const isNamed = (database: Database, name: string) =>
  database.get(
    'SELECT 1 FROM releases WHERE instr(download_url, @name) OR instr(backup_download_url, @name)',
    { name },
  )
