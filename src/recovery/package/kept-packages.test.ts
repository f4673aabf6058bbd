/*
 * Follows packages of two people through the store of the device: refused, kept, kept again,
 * listed and read back. The steps build on each other, as the first assertions need an empty store
 * and the later ones what was imported before.
 */
import { Blob as StoredBlob } from 'node:buffer'
import { expect, test, vi } from 'vitest'
import { offlineRecoveryEntry } from '@/ui/stored-switch'
import {
  importRecoveryPackage,
  keptPackageFile,
  listRecoveryPackages,
  readRecoveryPackage,
} from './kept-packages'
import { packageText } from './test-package'

test('packages of several people are kept as they came, each once, and need no login', async () => {
  vi.stubGlobal('Blob', StoredBlob)
  const texts = [await packageText('lin'), await packageText('mei')]
  const [own, other] = texts.map((text) => JSON.parse(text).integrity.digest)
  // The text is sound, but the digest is that of the other package, so nothing is written and the
  // switch stays off.
  await expect(importRecoveryPackage(texts[0]!, other)).rejects.toThrow('恢复文件已改变，请重新预览')
  expect(await listRecoveryPackages()).toEqual([])
  expect(offlineRecoveryEntry.isOn()).toBe(false)

  const first = await importRecoveryPackage(texts[0]!, own)
  expect(first).toMatchObject({
    id: own,
    user_key: 'lin',
    unavailable_images: 1,
    counts: { transactions: 2 },
  })
  expect(first.bytes).toBe(new TextEncoder().encode(texts[0]).length)
  // Equality covers `imported_at` too: the second import hands back the first summary.
  expect(await importRecoveryPackage(texts[0]!, own)).toEqual(first)
  await importRecoveryPackage(texts[1]!, other)
  // The store lists by digest, so the names are sorted before they are compared.
  expect((await listRecoveryPackages()).map(({ user_key }) => user_key).sort()).toEqual(['lin', 'mei'])
  expect(offlineRecoveryEntry.isOn()).toBe(true)

  expect(await readRecoveryPackage(own)).toEqual(JSON.parse(texts[0]!))
  const { exported_at, text } = await keptPackageFile(other)
  expect([exported_at, await text.text()]).toEqual([JSON.parse(texts[1]!).exported_at, texts[1]])
  await expect(readRecoveryPackage('none')).rejects.toThrow('未找到恢复材料，请重新导入原文件')
})
