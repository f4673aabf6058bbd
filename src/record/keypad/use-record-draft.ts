import { computed, ref, shallowRef } from 'vue'
import type { AccountRow, CategoryRow, TransactionRow } from '@/ledger/types'
import {
  fetchAccounts,
  fetchCategories,
  getCachedAccounts,
  getCachedCategories,
} from '@/link/metadata/entry-metadata'
import { getCachedPreferences } from '@/link/preferences/preferences'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { playFeedback } from '@/ui/feedback'
import { hasOperator, type AmountKey } from './amount-keys'
import { defaultAccount, offeredAccounts } from './offered-accounts'
import { bookDraft, defaultType, newDraft, uncategorised, type RecordType } from './record-draft'
import { recentRecords, suggestNotes } from './suggest-notes'
import { typeAmount, workOutAmount } from './typed-amount'

/** What a record can be begun with. */
export interface DraftParams {
  date?: string
  type?: RecordType | ''
  amount?: number | string
  category?: string
  notes?: string
  account_name?: string
}

/** The record that is being entered on the keypad, and what can be done to it. */
export function useRecordDraft() {
  const draft = ref(newDraft())
  const saving = ref(false)
  const knownCategories = shallowRef<CategoryRow[]>([])
  const accounts = shallowRef<AccountRow[]>([])
  let wantedCategory = ''

  const none = computed(() => uncategorised(draft.value.type))
  const categories = computed(() => [...knownCategories.value, none.value])
  const category = computed(() => draft.value.category ?? none.value)
  const history = computed(() => recentRecords(draft.value.begunBy.bookId))
  const suggestions = computed(() => suggestNotes(category.value.name, category.value.id, history.value))

  function begin(params: DraftParams = {}) {
    draft.value = newDraft()
    wantedCategory = ''
    void applyParams(params)
    void loadAccounts()
  }

  /** Changes what the parameters name. */
  function applyParams({ date, type, amount = '', category: name, notes, account_name }: DraftParams) {
    const { value } = draft
    value.type = type || defaultType()
    if (date) value.date = date
    if (amount !== '') Object.assign(value, { amount: String(amount), isResult: false })
    if (notes !== undefined) value.notes = notes
    const account = account_name && accounts.value.find((offered) => offered.name.includes(account_name))
    if (account) Object.assign(value, { account, isAccountChosen: true })
    if (name?.trim()) {
      wantedCategory = name.trim()
      value.category = null
    }
    return loadCategories()
  }

  function chooseType(type: RecordType) {
    playFeedback('tap')
    draft.value.type = type
    offerCategories(getCachedCategories(type))
  }

  function chooseCategory(chosen: CategoryRow) {
    playFeedback('tap')
    draft.value.category = chosen
  }

  function chooseAccount(account: AccountRow | null) {
    playFeedback('tap')
    Object.assign(draft.value, { account, isAccountChosen: true })
  }

  function chooseNotes(notes: string) {
    draft.value.notes = draft.value.notes === notes ? '' : notes
  }

  const press = (key: AmountKey) => typeAmount(draft.value, key)

  /** Works a sum out, or else books the record and returns it. Without a result the draft stays as it is. */
  async function save(): Promise<TransactionRow | undefined> {
    if (saving.value) return undefined
    const wasSum = hasOperator(draft.value.amount)
    const result = workOutAmount(draft.value)
    if (wasSum) return undefined
    if (!(result > 0)) {
      playFeedback('tap')
      return undefined
    }
    const refusal = findRefusal()
    if (refusal) {
      void showAppAlert(...refusal)
      return undefined
    }
    saving.value = true
    try {
      return await bookDraft(draft.value)
    } catch (error) {
      void showAppAlert(messageOf(error) || '记账失败', '错误', '❌')
      return undefined
    } finally {
      saving.value = false
    }
  }

  function findRefusal(): Parameters<typeof showAppAlert> | undefined {
    if (!isOfThisBook()) return ['账号或账本已切换，草稿仍保留；请切回原账本再保存', '提示', '⚠️']
    const { category: chosen, account, isKeepingReceipts } = draft.value
    if (isKeepingReceipts) {
      return ['凭证正在保存到本机，完成后即可记账，无需等待网络。', '正在保存凭证', 'ℹ️']
    }
    if (!isGone(chosen, knownCategories.value) && !isGone(account, accounts.value)) return undefined
    const message =
      '所选分类或账户已不可用，请重新选择；也可选择未分类、不关联账户继续记账。金额和备注已保留。'
    return [message, '请核对记账资料', '⚠️']
  }

  const isOfThisBook = () =>
    isIdentityCurrent(draft.value.begunBy, false) && draft.value.begunBy.bookId === getActiveBookId()

  /** Takes over what has changed elsewhere. What was chosen stays chosen; saving tells when it is gone. */
  function refreshMetadata() {
    if (!isOfThisBook()) return
    offerCategories(getCachedCategories(draft.value.type))
    offerAccounts(getCachedAccounts())
  }

  async function loadCategories() {
    const { type } = draft.value
    const identity = captureIdentity()
    offerCategories(getCachedCategories(type))
    const rows = await fetchCategories(type).catch(() => undefined)
    if (!rows || type !== draft.value.type || !isIdentityCurrent(identity)) return
    if (isGone(draft.value.category, rows)) draft.value.category = null
    offerCategories(rows)
  }

  async function loadAccounts() {
    const identity = captureIdentity()
    offerAccounts(getCachedAccounts())
    const rows = await fetchAccounts().catch(() => undefined)
    if (rows && isIdentityCurrent(identity)) offerAccounts(rows)
  }

  function offerCategories(rows: CategoryRow[]) {
    const { value } = draft
    knownCategories.value = rows
    if (value.category?.type === value.type) return
    value.category = rows.find(({ name }) => name === wantedCategory) ?? rows[0] ?? null
  }

  function offerAccounts(rows: AccountRow[]) {
    const { value } = draft
    const preferences = getCachedPreferences()
    accounts.value = offeredAccounts(rows, preferences)
    if (value.account || value.isAccountChosen) return
    value.account = defaultAccount(accounts.value, value.type, preferences) ?? null
  }

  return {
    draft,
    saving,
    category,
    categories,
    accounts,
    suggestions,
    begin,
    applyParams,
    chooseType,
    chooseCategory,
    chooseAccount,
    chooseNotes,
    press,
    save,
    refreshMetadata,
  }
}

const isGone = (chosen: { id: string } | null, offered: { id: string }[]) =>
  Boolean(chosen?.id) && !offered.some(({ id }) => id === chosen?.id)

const messageOf = (error: unknown) => (error instanceof Error ? error.message : '')
