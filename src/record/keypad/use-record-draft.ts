/*
 * Keeps one reactive draft of a record, tied to the owner who began it, together with the lists,
 * defaults and suggestions that suit it. Parameters, key presses and choices write to the draft; a
 * watcher then fills in a category or account where none fits. Before booking, isReady works out
 * the sum and compares owner, choices and receipts with the present state. It answers yes or no
 * and leaves the booking to its caller.
 */
import { computed, reactive, watch } from 'vue'
import { deepEqual } from '@/base/deep-equal'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { getCachedBooks, getCurrentBookCurrency } from '@/link/books/books'
import { refusalTo } from '@/link/books/change-book'
import { getCachedPreferences } from '@/link/preferences/preferences'
import { captureOwner } from '@/storage/identity'
import { live } from '@/storage/live'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { playFeedback } from '@/ui/feedback'
import type { AmountKey } from '../amount/amount-keys'
import { typeAmount, workOutAmount } from '../amount/typed-amount'
import { recentRecords, suggestNotes } from '../notes/suggest-notes'
import { defaultAccount, offeredAccounts } from '@/ledger/offered-accounts'
import { useChoices, type RecordType } from '../pickers/use-choices'
import { useReceipts } from '../receipts/use-receipts'
import { defaultType, newDraft, uncategorised } from './record-draft'
import { useSavedRecords } from './saved-records'

/** What a record can be begun with. */
export interface DraftParams {
  date?: string
  /**
   * Empty counts as missing and gives the default type.
   */
  type?: RecordType | ''
  /**
   * Only an empty string counts as missing; 0 is taken over as "0".
   */
  amount?: number | string
  /**
   * Must equal the name of a category apart from outer spaces, whereas account_name may be just a
   * part of the account's name.
   */
  category?: string
  notes?: string
  account_name?: string
}

/** The record that is being entered on the keypad, and what can be done to it. */
export function useRecordDraft(start: DraftParams = {}) {
  const draft = reactive(newDraft())
  // Taken once: receipts, lists and the check in isReady stay with this owner, also for the
  // records that follow.
  const { begunBy } = draft
  const receipts = useReceipts(draft, begunBy.bookId)
  const records = useSavedRecords(draft, beginNext)
  const currency = live(getCurrentBookCurrency)
  /** Why nothing can be recorded in the book. */
  const refusal = live(() => refusalTo('add', begunBy.bookId))
  // The name last asked for. It outlives a change of type, so lists that arrive later can still be
  // matched. It is not reactive, hence applyParams calls chooseDefaults itself.
  let wantedCategory = ''

  const known = useChoices(begunBy.bookId)
  const accounts = live(() => offeredAccounts(known.value.accounts, getCachedPreferences()))
  const ofType = computed(() => known.value.categories.filter(({ type }) => type === draft.type))
  // With uncategorised at the end there is something to choose even when the ledger has no
  // category of this type.
  const categories = computed(() => [...ofType.value, uncategorised(draft.type)])
  const category = computed(() => draft.category ?? uncategorised(draft.type))

  // Read once, not at each change of category. If it is empty, suggestNotes reads the rows itself.
  const history = recentRecords(begunBy.bookId)
  const suggestions = computed(() => suggestNotes(category.value.name, category.value.id, history))

  // Has to stand below the declarations above: the function is hoisted, but the accounts, the
  // categories and the wanted name that it uses are not.
  applyParams(start)
  watch([() => draft.type, ofType, accounts], chooseDefaults)

  function beginNext() {
    // The new draft has a begunBy of its own, which is overwritten so that the next record belongs
    // to the same book. Amount, notes and account of the start are not repeated.
    Object.assign(draft, newDraft(), { begunBy })
    applyParams({ date: start.date, type: start.type, category: start.category })
  }

  /** Changes what the parameters name. */
  function applyParams({ date, type, amount = '', category: name, notes, account_name }: DraftParams) {
    draft.type = type || defaultType()
    if (date) draft.date = date
    if (amount !== '') Object.assign(draft, { amount: String(amount), isResult: false })
    if (notes !== undefined) draft.notes = notes
    const account = account_name && accounts.value.find((offered) => offered.name.includes(account_name))
    if (account) Object.assign(draft, { account, isAccountChosen: true })
    if (name?.trim()) {
      wantedCategory = name.trim()
      // Without this a category of the same type would count as fitting, and the new name would
      // never be looked up.
      draft.category = null
    }
    chooseDefaults()
  }

  /** What is chosen stays so, whatever becomes of it elsewhere: saving tells when it is gone. */
  function chooseDefaults() {
    // True for null as well. The wanted name wins, then the first of the type, then null, which is
    // shown as uncategorised. With 餐饮 wanted and the type turned to income, 工资 is taken if it
    // comes first.
    if (draft.category?.type !== draft.type) {
      draft.category = ofType.value.find(({ name }) => name === wantedCategory) ?? ofType.value[0] ?? null
    }
    // The flag tells an account left out on purpose from one that is not filled in yet.
    if (!draft.account && !draft.isAccountChosen) {
      draft.account = defaultAccount(accounts.value, draft.type, getCachedPreferences()) ?? null
    }
  }

  function chooseType(type: RecordType) {
    records.makeRoom()
    playFeedback('tap')
    draft.type = type
  }

  function chooseCategory(chosen: CategoryRow) {
    records.makeRoom()
    playFeedback('tap')
    draft.category = chosen
  }

  function chooseAccount(account: AccountRow | null) {
    playFeedback('tap')
    Object.assign(draft, { account, isAccountChosen: true })
  }

  function chooseNotes(notes: string) {
    // Choosing the same notes again clears them.
    draft.notes = draft.notes === notes ? '' : notes
  }

  function press(key: AmountKey) {
    records.makeRoom()
    typeAmount(draft, key)
  }

  /** Works a sum out, or else tells whether the record can be booked as it stands. */
  function isReady(): boolean {
    // A missing number fails the comparison just as zero does.
    if (!(workOutAmount(draft, currency.value)! > 0)) return false
    // The lists stay as they were while another book is open, so the check of the choices below
    // would not notice a switch.
    if (!deepEqual(begunBy, captureOwner())) {
      void showAppAlert(isLeft() ? LEFT : '账号或账本已切换，草稿仍保留；请切回原账本再保存', '提示', '⚠️')
      return false
    }
    if (isGone(draft.category, ofType.value) || isGone(draft.account, accounts.value)) {
      const message =
        '所选分类或账户已不可用，请重新选择；也可选择未分类、不关联账户继续记账。金额和备注已保留。'
      void showAppAlert(message, '请核对记账资料', '⚠️')
      return false
    }
    return receipts.areKept()
  }

  /** Nobody can turn back to a book that they are no longer in. */
  const isLeft = () =>
    begunBy.userId === captureOwner().userId && !getCachedBooks().some(({ id }) => id === begunBy.bookId)

  return {
    draft,
    currency,
    refusal,
    category,
    categories,
    accounts,
    suggestions,
    receipts,
    records,
    applyParams,
    chooseType,
    chooseCategory,
    chooseAccount,
    chooseNotes,
    press,
    isReady,
  }
}

const LEFT = '您已不在原来的账本中，这笔账没有保存；请取消后在现在的账本里重新记一笔'

/**
 * Null or a choice without an id can't be gone. Only ids are compared, so a renamed category
 * remains valid.
 */
const isGone = (chosen: { id: string } | null, offered: { id: string }[]) =>
  Boolean(chosen?.id) && !offered.some(({ id }) => id === chosen?.id)
