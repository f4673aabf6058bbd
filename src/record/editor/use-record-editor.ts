import { computed, reactive } from 'vue'
import type { AccountRow, TransactionRow } from '@/ledger/types'
import { getCurrentBookCurrency } from '@/link/books/books'
import { refusalTo } from '@/link/books/change-book'
import { getCachedPreferences } from '@/link/preferences/preferences'
import { live } from '@/storage/live'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { playFeedback } from '@/ui/feedback'
import { recentRecords, suggestNotes } from '../notes/suggest-notes'
import { useChoices, type RecordType } from '../pickers/use-choices'
import { useReceipts } from '../receipts/use-receipts'
import { accountsFor, categoriesFor, changesOf, readRecord } from './edited-record'

/** A record that is being changed, and what can be done to it. Nothing is written before it is saved. */
export function useRecordEditor(row: TransactionRow) {
  const before = readRecord(row, getCurrentBookCurrency())
  const record = reactive(structuredClone(before))
  const receipts = useReceipts(record, row.book_id)
  /** Money on its way between two accounts can't become earned or spent, nor take another way. */
  const isTransfer = before.type === 'TRANSFER'

  /** Why it can't be saved, whatever is changed. */
  const refusal = live(() => refusalTo('edit', row.book_id))
  const known = useChoices(row.book_id)
  const categories = computed(() => categoriesFor(before, record.type, known.value.categories))
  const accounts = live(() => accountsFor(before, known.value.accounts, getCachedPreferences()))
  const account = computed(() => accounts.value.find(({ id }) => id === record.account?.id) ?? record.account)

  /** Money left the account, rather than reached it. */
  const isSpent = computed(
    () => record.type === 'EXPENSE' || (isTransfer && !row.business_kind?.endsWith('_IN')),
  )

  /** The name under which tags and notes are offered. */
  const topic = computed(() => {
    if (isTransfer) return '转账'
    return record.category?.name || (record.type === 'EXPENSE' ? '餐饮' : '工资')
  })
  const history = isTransfer ? [] : recentRecords(row.book_id)
  const suggestions = computed(() =>
    isTransfer ? [] : suggestNotes(topic.value, record.category?.id, history),
  )

  function chooseType(type: RecordType) {
    if (type === record.type) return
    record.type = type
    record.category = type === before.type ? before.category : (categories.value[0] ?? null)
  }

  function chooseAccount(chosen: AccountRow | null) {
    playFeedback('tap')
    record.account = chosen
  }

  function chooseNotes(notes: string) {
    playFeedback('tap')
    record.notes = record.notes === notes ? '' : notes
  }

  /** What is to be saved, unless something is missing yet. */
  function finish(): Partial<TransactionRow> | undefined {
    if (!receipts.areKept()) return undefined
    if (Number(record.amount) > 0) return changesOf(before, record)
    void showAppAlert('请输入有效金额！', '提示', '⚠️')
    return undefined
  }

  return {
    record,
    refusal,
    receipts,
    categories,
    accounts,
    account,
    topic,
    suggestions,
    isTransfer,
    isSpent,
    chooseType,
    chooseAccount,
    chooseNotes,
    finish,
  }
}
