/*
 * Checks the filtering of `findSkins` on a library made of the built-in skins and one community
 * work. Each row overrides some filters, and the test expects both an exact count and one id among
 * the results.
 */
import { expect, test } from 'vitest'
import { builtinSkins } from '@/ledger/skins/catalogue'
import { skinRow } from '@/ledger/skins/skin-row'
import type { AdminSkinRecord } from '@/protocol/console/skins'
import { findSkins, type LibraryFilters } from './library'

/**
 * The added copy is neither exclusive nor a character, and its category keeps it out of STANDARD.
 * So 20 + 8 + 1 make the 29.
 */
const LIBRARY = [
  ...builtinSkins.map((skin) => skinRow(skin)),
  { ...skinRow(builtinSkins[0]!), id: 'usr_1', name: 'A work', category: 'community', is_exclusive: false },
].map((skin): AdminSkinRecord => ({
  ...skin,
  is_enabled: skin.id === 'cherry' ? 0 : 1,
  total_wearers: 0,
  total_granted: 0,
}))

test.each<[Partial<LibraryFilters>, count: number, among: string]>([
  [{}, 29, 'usr_1'],
  [{ kind: 'STANDARD' }, 20, 'amber_gold'],
  [{ kind: 'CHARACTER' }, 8, 'omni_boy'],
  [{ kind: 'POINTS' }, 10, 'deep_ocean'],
  [{ state: 'ACTIVE' }, 28, 'matcha'],
  [{ state: 'DISABLED' }, 1, 'cherry'],
  [{ typed: ' CHER' }, 1, 'cherry'],
  [{ typed: '国风', kind: 'POINTS' }, 2, 'celadon_porcelain'],
])('%o finds %i skins, %s among them', (filters, count, among) => {
  const found = findSkins(LIBRARY, { kind: 'ALL', state: 'ALL', typed: '', ...filters })
  expect(found).toHaveLength(count)
  expect(found.map(({ id }) => id)).toContain(among)
})
