import { formatChinaTime, formatLocalDate } from '@/ledger/calendar'
import { Failure } from '@/base/failure'
import { sourceTransactionId, type RecordSource } from '@/ledger/record-sources'
import { normalizeTransaction } from '@/ledger/records'
import { mergeTagPatch } from '@/ledger/tags'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import type { CaptureMutationGuard } from '@/storage/changes/mutate'
import { getActiveRow } from '@/storage/views'
import { getCurrentBookCurrency } from '../books/books'
import { changeBook } from '../books/change-book'
import { assertSameBook } from '../books/same-book'
import { getCachedAccounts } from '../metadata/entry-metadata'
import { requireWritableBook } from '../books/writable-book'

// The road by which screens change records. Each change lands on the device and waits there for the server.

type CopiedField =
  | 'type'
  | 'amount'
  | 'trans_date'
  | 'category_id'
  | 'category_name'
  | 'category_icon'
  | 'account_id'
  | 'account_name'
  | 'notes'
  | 'images'

export interface EntryInput extends Pick<TransactionRow, CopiedField> {
  currency?: string
  trans_time?: string
  tag?: string | null
  tags?: string[]
  /** What made the record, when it was not a person. */
  source?: RecordSource
  source_type?: string
  /** The book that the record was prepared for. */
  expected_book_id?: string
}

export interface TransferInput {
  from_account_id: string
  to_account_id: string
  amount: string | number
  remark?: string
}

/** Records something. When its source was recorded before, the result is that record, marked `replayed`. */
export async function createTransaction(
  input: EntryInput,
  options: { captureGuard?: CaptureMutationGuard } = {},
): Promise<TransactionRow & { replayed?: boolean }> {
  const identity = await requireWritableBook(input.expected_book_id)
  const bookCurrency = getCurrentBookCurrency()
  const { source, currency = bookCurrency } = input
  if (currency !== bookCurrency) throw new Failure('流水币种与账本不一致，请先确认折算金额')
  const id = source ? await sourceTransactionId(identity.bookId, source) : crypto.randomUUID()
  assertSameBook(identity)

  const row = normalizeTransaction<TransactionRow>({
    id,
    book_id: identity.bookId,
    currency,
    type: input.type,
    amount: input.amount,
    trans_date: input.trans_date,
    trans_time: input.trans_time || formatChinaTime(),
    category_id: input.category_id,
    category_name: input.category_name,
    category_icon: input.category_icon,
    account_id: input.account_id,
    account_name: input.account_name,
    notes: input.notes,
    images: input.images,
    ...mergeTagPatch(input),
    source_type: source?.type ?? input.source_type,
    source_ref: source?.ref,
    version: 1,
    sync_status: 'pending',
    created_at: new Date().toISOString(),
  })
  const event = await changeBook('CREATE', row, 'transaction', options.captureGuard)
  return { ...event.payload, amount: Number(event.payload.amount), replayed: event.replayed }
}

/** Changes what the patch names. Gives the record as it stands then. */
export async function updateTransaction(
  id: string,
  patch: Partial<TransactionRow>,
): Promise<TransactionRow | undefined> {
  await requireWritableBook()
  const row = getActiveRow(id)
  if (!row) throw new Failure('流水尚未加载，请刷新当前账本后重试')
  const { type, batch_id, book_id } = row
  const tags = mergeTagPatch(patch, row)
  await changeBook('UPDATE', { type, batch_id, ...patch, ...tags, id, book_id, sync_status: 'pending' })
  return getActiveRow(id)
}

/** Removes a record, and with one leg of a transfer the other. */
export async function deleteTransaction(id: string) {
  const { bookId } = await requireWritableBook()
  await changeBook('DELETE', { ...getActiveRow(id), id, book_id: bookId })
  return { code: 200, message: '已安全加入离线删除墓碑队列' }
}

/** Moves money between two accounts of the book: two records that share a batch. */
export async function createTransfer({ from_account_id, to_account_id, amount, remark = '' }: TransferInput) {
  const { bookId } = await requireWritableBook()
  const accounts = getCachedAccounts()
  const from = accounts.find((account) => account.id === from_account_id)
  const to = accounts.find((account) => account.id === to_account_id)
  if (!from || !to || from === to) throw new Failure('请选择当前账本中两个不同的有效账户')

  const [outgoing, incoming, batch] = [crypto.randomUUID(), crypto.randomUUID(), crypto.randomUUID()]
  const row = normalizeTransaction<TransactionPayload>({
    id: outgoing,
    book_id: bookId,
    type: 'TRANSFER',
    business_kind: 'TRANSFER_OUT',
    amount,
    currency: getCurrentBookCurrency(),
    trans_date: formatLocalDate(),
    trans_time: formatChinaTime(),
    account_id: from.id,
    account_name: from.name,
    batch_id: batch,
    notes: remark.trim(),
    version: 1,
    created_at: new Date().toISOString(),
    related_ids: [outgoing, incoming],
    transfer: { id: incoming, account_id: to.id, account_name: to.name },
  })
  const { sync_id } = await changeBook('CREATE', row)
  return { status: 'local-saved', batch_id: batch, transaction_ids: [outgoing, incoming], sync_id }
}
