/*
 * Builds what tests of the recovery package start from: a picture, a ledger of two books, and the
 * text of an unencrypted package made of it. The picture is part of the ledger, and the ledger
 * goes through its snapshot into the real writer, so the text has the form that the app itself
 * would write.
 */
import { Blob as StoredBlob } from 'node:buffer'
import { sha256 } from '@/base/sha256'
import { receiptAddress } from '@/ledger/receipt-address'
import { entryDraftKey } from '@/storage/store/meta-keys'
import type { LocalAttachment } from '@/storage/store/schema'
import type { LocalStore } from '@/storage/store/store'
import { recoverySnapshot } from '@/storage/store/stored-records'
import { change, openLedger, record } from '@/storage/store/test-ledger'
import type { Sidecar } from './recovery-package'
import { createRecoveryPackage } from './write-package'

/** The database of the tests keeps only files of this kind. */
export async function picture(book_id: string, text: string, fields: Partial<LocalAttachment> = {}) {
  const blob = new StoredBlob([text], { type: 'image/jpeg' }) as Blob
  // A Blob stores a string as UTF-8, so this is the digest of the very bytes it holds, unless
  // `fields` names another.
  const digest = await sha256(new TextEncoder().encode(text))
  const kept: LocalAttachment = {
    book_id,
    digest,
    blob,
    filename: '小票.jpg',
    status: 'PENDING',
    created_at: 1,
    ...fields,
  }
  return kept
}

/** Two books, with all that can wait in them: changes, a question, a draft and a picture. */
export async function fillLedger(store: LocalStore) {
  const receipt = await picture('trip', '船票')
  const ticket = record({
    id: 'ticket',
    book_id: 'trip',
    images: JSON.stringify([receiptAddress('trip', receipt.digest)]),
  })
  // Quotes, a line break and an emoji put the escapes and the encoding of the JSON to work. No
  // picture is kept here for `/old.jpg`.
  const lunch = record({ id: 'lunch', book_id: 'home', notes: '面 "大碗"\n🍜', images: '["/old.jpg"]' })
  const created = change('CREATE', ticket, 'transaction', { book_id: 'trip' })
  const refused = change('UPDATE', lunch, 'transaction', { book_id: 'home', state: 'REJECTED' })
  const draft = { id: 'ferry', name: '船', type: 'EXPENSE' }
  await store.trackedTransaction(
    ['transactions', 'outbox', 'meta', 'conflicts', 'local_attachments'],
    'readwrite',
    (transaction) => {
      for (const row of [ticket, lunch]) transaction.put('transactions', row)
      for (const event of [created, refused]) transaction.put('outbox', event)
      // The question carries the same event that waits in the outbox as REJECTED, and its id is
      // made from that event's `sync_id`.
      transaction.put('conflicts', {
        id: `rejected:${refused.sync_id}`,
        book_id: 'home',
        state: 'REVIEW_REQUIRED',
        event: refused,
      })
      transaction.meta.put({ key: entryDraftKey('trip', 'category', 'ferry'), value: draft })
      transaction.put('local_attachments', receipt)
    },
  )
}

/** The text of a package with such a ledger. */
export async function packageText(userId = 'lin', sidecars: Sidecar[] = []): Promise<string> {
  const store = openLedger()
  await fillLedger(store)
  const writing = { encrypted: false, guard: () => {} }
  const { text } = await createRecoveryPackage(userId, await recoverySnapshot(store), sidecars, writing)
  return text.text()
}
