import { entryTypeOf } from '@/ledger/capture/capture'
import { everydayAccounts } from '@/ledger/everyday-accounts'
import { matchAccountLoose, matchDebitCardByTail } from '@/ledger/matching/match-account'
import { pickCaptureCategory } from '@/ledger/matching/pick-category'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { completeEntryList, getCachedAccounts, getCachedCategories } from '@/link/metadata/entry-metadata'
import { getCachedPreferences } from '@/link/preferences/preferences'
import { defaultAccount, offeredAccounts } from '@/ledger/offered-accounts'
import type { AutomationCapture, AutomationSettings } from './types'

export interface EntryChoice {
  category?: CategoryRow
  account?: AccountRow
}

/** The category and account that a payment most likely belongs to. */
export async function chooseEntry(
  { merchant, kind, payment_channel: channel, account_hint: hint }: AutomationCapture,
  { auto_account }: Pick<AutomationSettings, 'auto_account'>,
): Promise<EntryChoice> {
  const type = entryTypeOf(kind)
  const isBank = channel === 'BANK'
  // On a new device the one account that was made there is seldom the only one of the book.
  await Promise.all([completeEntryList('category'), completeEntryList('account')])
  const categories = getCachedCategories(type)
  const accounts = markDefault(everydayAccounts(getCachedAccounts()), type)
  const category = pickCaptureCategory(merchant, kind, categories, isBank)
  // A bank's notice is about one card, and no other will do.
  if (isBank) return { category, account: auto_account ? matchDebitCardByTail(hint, accounts) : undefined }
  const account = auto_account
    ? matchAccountLoose(hint, channel, accounts)
    : matchAccountLoose('', '', accounts)
  return { category, account }
}

/** Marks the account that a new record begins with. */
function markDefault(accounts: AccountRow[], type: 'EXPENSE' | 'INCOME'): AccountRow[] {
  const preferences = getCachedPreferences()
  const usual = defaultAccount(offeredAccounts(accounts, preferences), type, preferences)
  return accounts.map((account) => ({ ...account, is_default: account.id === usual?.id }))
}
