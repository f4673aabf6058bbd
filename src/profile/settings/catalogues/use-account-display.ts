/*
 * Joins the accounts on the device with the person's preferences into what the keypad offers.
 * Hidden ids and defaults are kept in the preferences, while the order belongs to the accounts and
 * is saved through `reorderAccounts`. `offered` and `hidden` are computed from both sources, so
 * the choices made here write preferences and never touch the lists themselves.
 */
import { computed } from 'vue'
import { everydayAccounts } from '@/ledger/everyday-accounts'
import type { AccountRow } from '@/ledger/types'
import { listAccountsWithBalance } from '@/link/assets/account-figures'
import { getCurrentBookCurrency } from '@/link/books/books'
import { reorderAccounts } from '@/link/metadata/edit-entry-metadata'
import { fetchAccounts } from '@/link/metadata/entry-metadata'
import { defaultAccount, hiddenAccountIds, NO_ACCOUNT, offeredAccounts } from '@/ledger/offered-accounts'
import { live } from '@/storage/live'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'
import { usePreferences } from '@/ui/use-preferences'
import { orderAfterMove } from './order-after-move'

export type RecordType = 'EXPENSE' | 'INCOME'

/** Which accounts the keypad offers, in which order, and which of them first. */
export function useAccountDisplay() {
  const { preferences, change: prefer } = usePreferences()
  const { busy, attempt } = useDeed()
  const currency = live(getCurrentBookCurrency)
  const accounts = live(() => everydayAccounts(listAccountsWithBalance()))
  /** What a record can begin with. */
  const offered = computed(() => offeredAccounts(accounts.value, preferences.value))
  const hidden = computed(() => hiddenAccountIds(preferences.value))
  const isShown = ({ id }: AccountRow) => !hidden.value.includes(id)

  // Not awaited: the page works with the accounts at hand, and a failed refresh only leaves a
  // warning.
  fetchAccounts().catch((error) => console.warn('账户暂时无法刷新:', error))

  /** The one that the keypad begins with, also where nobody has chosen. */
  const defaultOf = (type: RecordType) => defaultAccount(offered.value, type, preferences.value)

  function toggleAccount(account: AccountRow) {
    const others = accounts.value.filter(({ id }) => id !== account.id)
    // Hiding the last visible account is refused. Showing one is not held back by this check.
    if (isShown(account) && !others.some(isShown)) {
      return void showAppAlert('请至少保留一个可见账户用于记账')
    }
    // Taking the id out first keeps it from being listed twice. With `[a, b]` hidden, toggling `a`
    // leaves `[b]`, and toggling a visible `c` gives `[a, b, c]`.
    const ids = hidden.value.filter((id) => id !== account.id)
    void prefer({ hidden_account_ids: isShown(account) ? [...ids, account.id] : ids })
  }

  /** Without an account: none, which is for income only. */
  function chooseDefault(type: RecordType, account?: AccountRow) {
    if (type === 'EXPENSE') {
      // An expense needs an account, so a choice of none changes nothing.
      if (!account) return
      void prefer({ default_expense_account_id: account.id, default_expense_account_name: account.name })
    } else if (account) {
      void prefer({ default_income_account_id: account.id, default_income_account_name: account.name })
    } else {
      void prefer({ default_income_account_name: NO_ACCOUNT })
    }
  }

  return {
    currency,
    accounts,
    offered,
    busy,
    isShown,
    defaultOf,
    toggleAccount,
    chooseDefault,
    // `place` counts in `accounts`, hidden ones included, not in `offered`. `place + step` has to
    // stay inside the list.
    move: (place: number, step: 1 | -1) =>
      attempt('排序未保存', () => reorderAccounts(orderAfterMove(accounts.value, place, step))),
  }
}
