/*
 * Writes packages from ledgers made up in each test and reads them back with the parser, so writer
 * and reader are held against each other. The parser can read the text even with `encrypted` set,
 * because the writer takes from that flag only how large the text may become.
 */
import { expect, test, vi } from 'vitest'
import { receiptAddress } from '@/ledger/receipt-address'
import { recoverySnapshot } from '@/storage/store/stored-records'
import { image, openLedger, record } from '@/storage/store/test-ledger'
import type { LocalAttachment } from '@/storage/store/schema'
import type { TransactionRow } from '@/ledger/types'
import { parseRecoveryPackage } from './parse-package'
import { picture } from './test-package'
import { createRecoveryPackage } from './write-package'

const PLAIN = { encrypted: false, guard: () => {} }

/** What a device holds, without the way through its database. */
const ledgerOf = async (transactions: TransactionRow[], local_attachments: LocalAttachment[] = []) => ({
  ...(await recoverySnapshot(openLedger())),
  transactions,
  local_attachments,
})

async function write(...[ledger, writing = PLAIN]: [Awaited<ReturnType<typeof ledgerOf>>, typeof PLAIN?]) {
  const { text } = await createRecoveryPackage('lin', ledger, [], writing)
  return parseRecoveryPackage(await text.text())
}

test('a large ledger comes back to the letter', async () => {
  // So many rows are longer than one piece of `listToJson`, so the commas between pieces are
  // tested as well.
  const rows = Array.from({ length: 5000 }, (_, index) => record({ notes: `第 ${index} 笔 🍜` }))
  expect((await write(await ledgerOf(rows))).data.transactions).toEqual(rows)
})

test.each([false, true])(
  'old pictures that the server holds stay out where one file cannot take all (encrypted: %s)',
  async (encrypted) => {
    const waiting = await picture('book', '新', { created_at: 1 })
    const recent = await picture('book', '近', { status: 'READY', created_at: 3 })
    // Base64 makes four characters of three bytes: 200 grows to about 267, more than the 256 that
    // a plain file may take. The limit for an encrypted file is reached sooner, so there 150,
    // grown to 200, is enough.
    const size = encrypted ? 150 : 200
    const old = { ...image('old', size), status: 'READY', created_at: 2 } as const
    // Small enough to fit by itself, yet expected to stay out: it is older than the picture that
    // finds no room.
    const older = await picture('book', '旧', { status: 'READY', created_at: 1 })
    const pictures = [waiting, older, old, recent]
    const sources = pictures.map(({ digest }) => receiptAddress('book', digest))
    const { data, manifest } = await write(
      await ledgerOf([record({ images: JSON.stringify(sources) })], pictures),
      {
        ...PLAIN,
        encrypted,
      },
    )
    expect(data.local_attachments.map(({ digest }) => digest)).toEqual([waiting.digest, recent.digest])
    expect(manifest.unavailable_images).toEqual([
      { book_id: 'book', source: sources[1] },
      { book_id: 'book', source: sources[2] },
    ])
  },
)

test('pictures that only this device holds are never left out', async () => {
  const ledger = await ledgerOf([], [image('a', 100), image('b', 100)])
  await expect(write(ledger)).rejects.toThrow('恢复包的最小预计大小已超过 256 MiB')
})

test('nothing is written of a figure that is none, or for somebody who has left', async () => {
  const broken = await ledgerOf([record({ amount: Number.NaN })])
  await expect(write(broken)).rejects.toThrow('本地数据包含无法备份的数值')
  // Each `write` of the text file ends with a turn, which asks the guard, so even an empty ledger
  // can't get past it.
  const guard = vi.fn().mockThrow(new Error('gone'))
  await expect(write(await ledgerOf([]), { ...PLAIN, guard })).rejects.toThrow('gone')
})

test('a record names its pictures in many ways', async () => {
  const { digest, ...kept } = await picture('a b', '票')
  const url = receiptAddress('a b', digest)
  // Both spellings of the space lead to the kept picture, so the first row misses nothing. The
  // second names the same address from another book, which doesn't count as having it. The rest
  // are a bare address, an empty list, and a real array whose empty name is passed over.
  const rows = [
    record({ book_id: 'a b', images: JSON.stringify([url, url.replace('%20', '+')]) }),
    record({ book_id: 'other', images: JSON.stringify([url]) }),
    record({ images: 'https://old.example/1.jpg' }),
    record({ images: '[]' }),
    Object.assign(record(), { images: ['/2.jpg', ''] }),
  ]
  const { manifest } = await write(await ledgerOf(rows, [{ ...kept, digest }]))
  expect(manifest.unavailable_images).toEqual([
    { book_id: 'other', source: url },
    { book_id: 'book', source: 'https://old.example/1.jpg' },
    { book_id: 'book', source: '/2.jpg' },
  ])
})
