/*
 * Checks the download of an official pack against the real archive in the public folder, with only
 * the network replaced. The whole file must come through byte for byte, and each way a download
 * can go wrong must end in its own sentence for the reader.
 */
import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { OFFICIAL_SKIN_PACKS } from '@/ledger/skins/packs/official-packs'
import { fetchOfficialPack } from './fetch-official-pack'

const pack = OFFICIAL_SKIN_PACKS[0]!
const archive = readFileSync(`public${pack.archive}`)

test('an official pack comes as the file that was made', async () => {
  vi.stubGlobal('fetch', async () => new Response(archive))
  const file = await fetchOfficialPack(pack)
  expect(file.name).toBe('chrome-record-1.0.0.zip')
  expect(Buffer.from(await file.arrayBuffer()).equals(archive)).toBe(true)
})

// A lost network and a 404 share one sentence. The third body is one byte over the limit, and the
// last lacks its first byte, so only the checksum can tell.
test.each([
  [
    '皮肤下载失败，请重试或手动导入 ZIP',
    'without a network',
    () => Promise.reject(new TypeError('Failed to fetch')),
  ],
  ['皮肤下载失败，请重试或手动导入 ZIP', 'that is missing', async () => new Response('', { status: 404 })],
  ['皮肤包超过 2 MiB', 'that does not end', async () => new Response(new Uint8Array(2 ** 21 + 1))],
  ['皮肤文件校验失败，请重新下载', 'that was cut short', async () => new Response(archive.subarray(1))],
])('%s: a pack %s', async (sentence, _, answer) => {
  vi.stubGlobal('fetch', answer)
  await expect(fetchOfficialPack(pack)).rejects.toThrow(sentence)
})
