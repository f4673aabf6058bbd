import { computed, onBeforeUnmount, ref, shallowRef } from 'vue'
import type { AccountRow, CategoryRow, TransactionRow } from '@/ledger/types'
import { getCurrentBookCurrency } from '@/link/books/books'
import { updateTransaction } from '@/link/records/entries'
import {
  fetchAccounts,
  fetchCategories,
  getCachedAccounts,
  getCachedCategories,
} from '@/link/metadata/entry-metadata'
import { getCachedPreferences } from '@/link/preferences/preferences'
import { listen } from '@/platform/events'
import { getActiveBookId } from '@/storage/active-book'
import { getActiveRow } from '@/storage/views'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { playFeedback } from '@/ui/feedback'
import type { RecordType } from '../keypad/record-draft'
import { recentRecords, suggestNotes } from '../keypad/suggest-notes'
import { addCategoryTag, getCategoryTags, pullCategoryTags } from '../tags/category-tags'
import { accountsFor, categoriesFor, changesOf, readRecord } from './edited-record'

/** A record that is being changed, and what can be done to it. Nothing is written before it is saved. */
export function useRecordEditor(row: TransactionRow) {
  const before = readRecord(row, getCurrentBookCurrency())
  const record = ref(structuredClone(before))
  const saving = ref(false)
  /** Money on its way between two accounts can't become earned or spent, nor take another way. */
  const isTransfer = before.type === 'TRANSFER'
  const knownCategories = shallowRef<CategoryRow[]>([])
  const knownAccounts = shallowRef<AccountRow[]>([])

  const categories = computed(() => categoriesFor(before, record.value.type, knownCategories.value))
  const accounts = computed(() => accountsFor(before, knownAccounts.value, getCachedPreferences()))
  const account = computed(() => {
    const { account: chosen } = record.value
    return accounts.value.find(({ id }) => id === chosen?.id) ?? chosen
  })

  /** Money left the account, rather than reached it. */
  const isSpent = computed(
    () => record.value.type === 'EXPENSE' || Boolean(isTransfer && row.business_kind?.endsWith('_OUT')),
  )

  /** The name under which tags and notes are offered. */
  const topic = computed(() => {
    const { type, category } = record.value
    if (isTransfer) return '转账'
    return category?.name || (type === 'EXPENSE' ? '餐饮' : '工资')
  })
  const history = isTransfer ? [] : recentRecords(row.book_id)
  const suggestions = computed(() =>
    isTransfer ? [] : suggestNotes(topic.value, record.value.category?.id, history),
  )

  readMetadata()
  void loadMetadata()
  void pullCategoryTags()
  onBeforeUnmount(listen('entry:metadata-updated', readMetadata))

  async function loadMetadata() {
    try {
      await Promise.all([fetchCategories(), fetchAccounts()])
      readMetadata()
    } catch (error) {
      console.warn('加载分类或账户失败', error)
    }
  }

  function readMetadata() {
    if (row.book_id !== getActiveBookId()) return
    knownCategories.value = getCachedCategories()
    knownAccounts.value = getCachedAccounts()
  }

  function chooseType(type: RecordType) {
    if (type === record.value.type) return
    record.value.type = type
    record.value.category = type === before.type ? before.category : (categories.value[0] ?? null)
  }

  function chooseAccount(chosen: AccountRow | null) {
    playFeedback('tap')
    record.value.account = chosen
  }

  function chooseNotes(notes: string) {
    playFeedback('tap')
    record.value.notes = record.value.notes === notes ? '' : notes
  }

  /** Gives the record as it stands after the change; nothing when it was not made. */
  async function save(): Promise<{ saved?: TransactionRow } | undefined> {
    if (saving.value) return undefined
    if (record.value.isKeepingReceipts) {
      const message = '凭证正在保存到本机，完成后即可记账，无需等待网络。'
      void showAppAlert(message, '正在保存凭证', 'ℹ️')
      return undefined
    }
    if (!(Number(record.value.amount) > 0)) {
      void showAppAlert('请输入有效金额！', '提示', '⚠️')
      return undefined
    }
    const changes = changesOf(before, record.value)
    saving.value = true
    try {
      if (Object.keys(changes).length) await updateTransaction(row.id, changes)
    } catch (error) {
      void showAppAlert(`修改流水失败: ${(error as Error).message}`, '操作失败', '❌')
      saving.value = false
      return undefined
    }
    // The sheet closes now, and takes no second press while it does.
    keepTags()
    return { saved: getActiveRow(row.id) }
  }

  /** The category offers them from now on. */
  function keepTags() {
    const { category, tags } = record.value
    if (!category?.name) return
    const offered = getCategoryTags(category.name)
    for (const tag of tags) if (!offered.includes(tag)) addCategoryTag(category.name, tag).catch(() => {})
  }

  return {
    record,
    saving,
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
    save,
  }
}
