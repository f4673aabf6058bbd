import { randomUUID } from 'node:crypto'
import { skinDigest } from '@/ledger/skins/package/digest'
import type { SkinAsset, SkinPackage } from '@/ledger/skins/package/skin-package'
import { validateSkinPackage } from '@/ledger/skins/package/validate'
import type { SkinCatalogRow } from '@/ledger/skins/skin-row'
import type { CloudSkinVersion, PublishedSkin, SkinWorkState } from '@/protocol/skins'
import type { Database } from '../database/database'
import { takeOff } from '../people/worn-skins'
import { Refusal } from '../requests/refusal'

// The skins that people have made, version by version.

/** Without those that are withdrawn: of them only what lists show is kept. */
const MOST_VERSIONS = 50

export const LISTED = 'id, work, name, version, state, review_note, author, license'

type Step = 'submit' | 'approve' | 'reject' | 'disable' | 'withdraw'

/** In which states each can be done, and where it leads. */
const STEPS: Record<Step, { from: SkinWorkState[]; to: SkinWorkState }> = {
  submit: { from: ['private', 'rejected'], to: 'pending' },
  approve: { from: ['pending'], to: 'approved' },
  reject: { from: ['pending'], to: 'rejected' },
  disable: { from: ['private', 'pending', 'approved', 'rejected'], to: 'disabled' },
  withdraw: { from: ['private', 'pending', 'approved', 'rejected', 'disabled'], to: 'withdrawn' },
}

/** Keeps a package for its author alone. What a version once held it holds for good. */
export async function addVersion(
  database: Database,
  userId: string,
  candidate: SkinPackage,
): Promise<CloudSkinVersion> {
  const skin = await validateSkinPackage(candidate)
  const digest = await skinDigest(skin)
  const { id: work, version } = skin.manifest
  const readKnown = () =>
    database.get<CloudSkinVersion & { digest: string }>(
      `SELECT ${LISTED}, digest FROM skin_versions WHERE user_id = ? AND work = ? AND version = ?`,
      userId,
      work,
      version,
    )
  return database.transaction(() => {
    const known = readKnown()
    if (known && known.digest !== digest) {
      throw new Refusal(409, `${version} 版已有其他内容，请提高版本号后再上传`)
    }
    if (!known || known.state === 'withdrawn') assertRoom(database, userId)
    if (!known) insert(database, userId, skin, digest)
    else if (known.state === 'withdrawn' || known.state === 'disabled') {
      const renew = `UPDATE skin_versions SET state = 'private', package = ? WHERE id = ?`
      database.run(renew, JSON.stringify(skin), known.id)
    }
    return readKnown()!
  })
}

function assertRoom(database: Database, userId: string) {
  const { count } = database.get<{ count: number }>(
    `SELECT count(*) AS count FROM skin_versions WHERE user_id = ? AND state <> 'withdrawn'`,
    userId,
  )!
  if (count >= MOST_VERSIONS) {
    throw new Refusal(413, `云端最多保留 ${MOST_VERSIONS} 个版本，请先撤回不再需要的版本`)
  }
}

function insert(database: Database, userId: string, skin: SkinPackage, digest: string) {
  const { manifest, theme } = skin
  database.run(
    `INSERT INTO skin_versions
       (id, user_id, work, version, digest, state, name, author, license, tag, header_bg, card_bg, picture, package)
     VALUES (?, ?, ?, ?, ?, 'private', ?, ?, ?, ?, ?, ?, ?, ?)`,
    `usr_${randomUUID().replaceAll('-', '')}`,
    userId,
    manifest.id,
    manifest.version,
    digest,
    manifest.name,
    manifest.author,
    manifest.license,
    manifest.tag,
    theme.headerBg,
    theme.cardBg,
    manifest.preview ?? theme.headerBgImage ?? null,
    JSON.stringify(skin),
  )
}

export const versionsOf = (database: Database, userId: string) =>
  database.all<CloudSkinVersion>(
    `SELECT ${LISTED} FROM skin_versions WHERE user_id = ? ORDER BY number DESC`,
    userId,
  )

export function readPackage(database: Database, id: string): PublishedSkin {
  const { digest, skin } = database.get<{ digest: string; skin: string }>(
    'SELECT digest, package AS skin FROM skin_versions WHERE id = ?',
    id,
  )!
  return { id, digest, package: JSON.parse(skin) }
}

/** Takes a version a step further: call it within a transaction. */
export function changeState(database: Database, id: string, step: Step, authorId?: string): CloudSkinVersion {
  const version = database.get<CloudSkinVersion & { user_id: string }>(
    `SELECT ${LISTED}, user_id FROM skin_versions WHERE id = ?`,
    id,
  )
  if (!version || (authorId && version.user_id !== authorId)) throw new Refusal(404, '没有找到这个作品')
  const { from, to } = STEPS[step]
  if (!from.includes(version.state)) throw new Refusal(409, '作品的状态已经变化，请刷新后再试')
  setState(database, id, to)
  return version
}

/** The skins of somebody who is deleted go with them. */
export function withdrawAll(database: Database, authorId: string) {
  for (const { id } of versionsOf(database, authorId)) setState(database, id, 'withdrawn')
}

/** What is gone nobody wears any longer. */
function setState(database: Database, id: string, state: SkinWorkState) {
  database.run('UPDATE skin_versions SET state = ? WHERE id = ?', state, id)
  if (state === 'withdrawn') database.run('UPDATE skin_versions SET package = NULL WHERE id = ?', id)
  if (state === 'withdrawn' || state === 'disabled') takeOff(database, id)
}

/** The public ones as the gallery shows them, the newest first. They are free. */
export const publicSkins = (database: Database, userId: string): SkinCatalogRow[] =>
  database
    .all<PublicSkin>(
      `SELECT id, name, tag, version, user_id, header_bg, card_bg, picture FROM skin_versions
       WHERE state = 'approved' ORDER BY number DESC`,
    )
    .map((skin) => ({
      id: skin.id,
      name: skin.name,
      tag: skin.tag,
      category: 'community',
      deco: '',
      theme_tokens: { headerBg: skin.header_bg, cardBg: skin.card_bg },
      is_exclusive: false,
      is_owned: skin.user_id === userId,
      points_price: 0,
      permanent_points_price: 0,
      preview_url: skin.picture ? `/api/skins/${skin.id}/preview` : undefined,
      package_version: skin.version,
    }))

interface PublicSkin {
  id: string
  name: string
  tag: string
  version: string
  user_id: string
  header_bg: string
  card_bg: string
  picture: string | null
}

/** The picture by which a public skin is shown. */
export function publicPicture(database: Database, id: string): SkinAsset {
  const found = database.get<{ picture: string | null }>(
    `SELECT json_extract(package, '$.assets."' || picture || '"') AS picture FROM skin_versions
     WHERE id = ? AND state = 'approved'`,
    id,
  )
  if (!found?.picture) throw new Refusal(404, '没有找到这张图片')
  return JSON.parse(found.picture)
}
