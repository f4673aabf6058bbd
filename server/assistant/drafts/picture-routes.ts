import { formatLocalDate } from '@/ledger/calendar'
import { receiptAddress } from '@/ledger/receipt-address'
import { ImportCommit, PicturesRequest, ReceiptCommit, ReceiptPatch } from '@/protocol/picture-drafts'
import { findAttachment } from '../../attachments/attachments'
import type { Membership } from '../../requests/membership'
import { requireMembership } from '../../books/require-book'
import { assertMay } from '../../books/rights'
import type { Household } from '../../household'
import { bookRecords } from '../../records/book-records'
import { serve, type App } from '../../requests/serve'
import { assertRead, changeDraft, commitDraft, requireDraft, type DraftKind } from './drafts'
import type { Jobs } from './jobs'
import { readSurroundings } from '../reading/draft-records'
import { changeItems, describeReceipt, readAmount, type Receipt } from './receipts/receipt-drafts'
import { recordsOf as recordsOfReceipt } from './receipts/receipt-records'
import { requestReading, type Pictures } from './request-reading'
import { describeBatch, recordsOf as recordsOfPayments, type Payments } from './screenshots/import-batches'

export function pictureRoutes(app: App, { database }: Household, jobs: Jobs) {
  const request = (kind: 'receipt' | 'screenshot', userId: string, body: PicturesRequest) => {
    const book = requireMembership(database, userId, body.book_id)
    assertMay(book, 'view')
    return requestReading({ database, jobs }, book, kind, body)
  }

  const requireRead = <Result>(userId: string, kind: DraftKind, id: string) => {
    const own = requireDraft<Pictures, Result>(database, userId, kind, id)
    assertRead(own.draft)
    return own
  }

  serve(app, 'POST /api/v1/ai/receipt-jobs', { takes: PicturesRequest }, ({ body, user }) => {
    const { job_id, draft_id } = request('receipt', user.id, body)
    return { job_id, receipt_id: draft_id }
  })

  serve(app, 'GET /api/v1/ai/receipts/:id', {}, ({ params, user }) =>
    describeReceipt(requireRead<Receipt>(user.id, 'receipt', params.id).draft),
  )

  serve(app, 'PATCH /api/v1/ai/receipts/:id', { takes: ReceiptPatch }, ({ params, body, user }) => {
    const { draft, book } = requireRead<Receipt>(user.id, 'receipt', params.id)
    const changed = changeDraft(database, draft, body.version, (receipt) => ({
      ...receipt,
      merchant_name: body.merchant_name?.trim() ?? '',
      paid_total: readAmount(body.paid_total, book.currency),
      items: changeItems(receipt.items, body.item_updates, book.currency),
    }))
    return describeReceipt(changed)
  })

  serve(app, 'POST /api/v1/ai/receipts/:id/commit', { takes: ReceiptCommit }, ({ params, body, user }) => {
    const own = requireRead<Receipt>(user.id, 'receipt', params.id)
    const { book } = own
    return commitDraft(database, own, body.version, ({ result, request: { attachment_ids } }) => {
      const receipt = {
        ...result!,
        paid_total: readAmount(body.confirmed_paid_total, book.currency),
        items: changeItems(result!.items, body.items, book.currency),
      }
      const surroundings = readSurroundings({ database, book, today: formatLocalDate() })
      const images = JSON.stringify(addressesOf(book, attachment_ids))
      const records = recordsOfReceipt(receipt, body, surroundings).map((record) => ({ ...record, images }))
      return bookRecords(database, book, records)
    })
  })

  /** In the form in which devices name the pictures that they keep. */
  const addressesOf = (book: Membership, attachmentIds: string[]) =>
    attachmentIds
      .flatMap((id) => findAttachment(database, id)?.sha256 ?? [])
      .map((digest) => receiptAddress(book.id, digest))

  serve(app, 'POST /api/v1/ai/import-jobs', { takes: PicturesRequest }, ({ body, user }) => {
    const { job_id, draft_id } = request('screenshot', user.id, body)
    return { job_id, batch_id: draft_id }
  })

  serve(app, 'GET /api/v1/import-batches/:id', {}, ({ params, user }) => {
    const { draft, book } = requireRead<Payments>(user.id, 'screenshot', params.id)
    return describeBatch(database, book, draft)
  })

  serve(app, 'POST /api/v1/import-batches/:id/commit', { takes: ImportCommit }, ({ params, body, user }) => {
    const own = requireRead<Payments>(user.id, 'screenshot', params.id)
    return commitDraft(database, own, body.version, ({ result }) =>
      bookRecords(database, own.book, recordsOfPayments(database, own.book, result!, body)),
    )
  })
}
