/*
 * Checks the skin archives that ship with the application against the sizes and digests recorded
 * for them, and the starter package by writing and reading it. Both go through `readSkinZip` and
 * `validateSkinPackage`. Paths are relative to the working directory, which must hold `public`.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { sha256 } from '@/base/sha256'
import { skinDigest } from '../package/digest'
import { validateSkinPackage } from '../package/validate'
import { readSkinZip } from '../package/zip/read-skin-zip'
import { OFFICIAL_SKIN_PACKS } from './official-packs'
import { STARTER_SKIN_PACKAGE, writeStarterZip } from './starter-package'

test.each(OFFICIAL_SKIN_PACKS)('$name matches its digests and is in order', async (pack) => {
  const archive = readFileSync(`public${pack.archive}`)
  expect(archive).toHaveLength(pack.bytes)
  expect(await sha256(archive)).toBe(pack.sha256)

  const skin = await validateSkinPackage(await readSkinZip(archive))
  expect(await skinDigest(skin)).toBe(pack.packageDigest)
  expect(skin.manifest).toMatchObject({ id: pack.id, name: pack.name, description: pack.description })
  // The array keeps the name as one key; as a string, its dot would be read as a path.
  expect(skin.assets).toHaveProperty([skin.theme.headerBgImage!])
  // A WebP file has these four letters at bytes 8 to 11.
  expect(readFileSync(`public${pack.preview}`).toString('latin1', 8, 12)).toBe('WEBP')
})

test('the starter package comes back as it was packed, with all its colours', async () => {
  const skin = await validateSkinPackage(await readSkinZip(await writeStarterZip()))
  expect(skin).toMatchObject(STARTER_SKIN_PACKAGE)
  // The starter's own theme gives no `cardBg`, so this colour is filled in on the way.
  expect(skin.theme.cardBg).toBe('#16324f')
})
