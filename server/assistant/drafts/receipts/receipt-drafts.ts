import { randomUUID } from 'node:crypto'
import { Failure } from '@/base/failure'
import { formatMinorUnits, toMinorUnits } from '@/ledger/money'
import type { ReceiptDraft, ReceiptItem, ReceiptItemChange } from '@/protocol/picture-drafts'
import { requireMembership } from '../../../books/require-book'
import type { Models } from '../../model/choose-model'
import type { Draft } from '../drafts'
import type { Worker } from '../jobs'
import { readByModel } from '../read-by-model'
import type { Piece } from '../../../pictures/pieces'
import type { ReadPicture } from '../../../pictures/read-pictures'
import { readEach, type Pictures } from '../request-reading'
import { joinPhotos } from '../../../pictures/receipts/join-photos'
import { doubtLines, readPhoto } from '../../../pictures/receipts/read-photo'
import { readReceipt, type ReceiptRead } from '../../../pictures/receipts/read-receipt'

/** What is known of a receipt, with what its owner has changed. */
export type Receipt = Pick<ReceiptDraft, 'merchant_name' | 'occurred_at_local' | 'items'> &
  ReceiptDraft['amounts']

export const receiptWorker =
  (models: Models, read: ReadPicture): Worker =>
  async (draft: Draft<Pictures>, cancelled) => {
    const { database } = models
    const { currency } = requireMembership(database, draft.user_id, draft.book_id)
    const readLines = (lines: Piece[][]) => readReceipt(lines, draft.request.today, currency)
    const readAll = (photos: Piece[][][]) => {
      if (areSeveral(photos.map(readLines))) throw new Failure('这些照片像是几张不同的小票，请一张一张识别')
      return readLines(joinPhotos(photos))
    }
    const told = await readByModel(models, draft, 'receipt', cancelled)
    const proven = told && provenOnly(readAll(told.pictures.map(doubtLines)))
    const receipt =
      proven ??
      readAll(
        await readEach(database, draft, (picture) => read(picture, cancelled, readPhoto, draft.user_id)),
      )
    const amountText = (minor: number | null) => (minor ? formatMinorUnits(minor, currency) : null)
    const result: Receipt = {
      merchant_name: receipt.merchant_name,
      paid_total: amountText(receipt.paid_total),
      occurred_at_local: [receipt.trans_date, receipt.trans_time].filter(Boolean).join(' ') || null,
      items: receipt.items.map(({ raw_name, final_amount }) => ({
        receipt_item_id: randomUUID(),
        raw_name,
        final_amount: amountText(final_amount),
        category_id: null,
        included: true,
      })),
    }
    if (!result.paid_total && !result.items.length) {
      throw new Failure('照片里没有读到商品和金额，请把小票拍得清楚、平整一些再试')
    }
    return { result, settle: proven && told.charge }
  }

/** Of several receipts only one would be booked. */
function areSeveral(photos: ReceiptRead[]): boolean {
  const [first, ...others] = photos.filter(({ paid_total, trans_date }) => paid_total && trans_date)
  return others.some((other) => !isSame(first!, other))
}

/** Photos of one receipt agree on the day, and on the minute or the total: either of these may be misread. */
const isSame = (one: ReceiptRead, other: ReceiptRead) =>
  one.trans_date === other.trans_date &&
  (one.paid_total === other.paid_total || (one.trans_time !== null && one.trans_time === other.trans_time))

/** A model may misread a figure, or invent one. The total tells. */
const provenOnly = (receipt: ReceiptRead) =>
  receipt.paid_total && receipt.items.every(({ final_amount }) => final_amount) ? receipt : undefined

export const describeReceipt = ({ id, version, result }: Draft<Pictures, Receipt>): ReceiptDraft => {
  const { paid_total, ...receipt } = result!
  return { receipt_id: id, version, amounts: { paid_total }, ...receipt }
}

/** The items as the page shows them. */
export function changeItems(items: ReceiptItem[], changes: ReceiptItemChange[], currency: string) {
  const changed = new Map(changes.map((change) => [change.receipt_item_id, change]))
  return items.map((item): ReceiptItem => {
    const change = changed.get(item.receipt_item_id)
    if (!change) return item
    const { final_amount, included = true, ...rest } = change
    return { ...item, ...rest, final_amount: readAmount(final_amount, currency), included: Boolean(included) }
  })
}

export const readAmount = (amount: string | number | null | undefined, currency: string) =>
  amount === undefined || amount === null || amount === ''
    ? null
    : formatMinorUnits(toMinorUnits(amount, currency), currency)
