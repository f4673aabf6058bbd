import { Failure } from '@/base/failure'
import { formatLocalDate } from '@/ledger/calendar'
import { everydayAccounts } from '@/ledger/everyday-accounts'
import type { CategoryRow } from '@/ledger/types'
import { appStorage } from '@/platform/app-storage'
import { getActiveBookId } from '@/storage/active-book'
import { tellChange } from '@/storage/live'
import { readCopiedList } from '../copies/local-copies'
import { makingRoom } from '../copies/making-room'
import { fetchAccounts, fetchCategories } from '../metadata/entry-metadata'
import { createTransaction } from '../records/entries'

const KEY = 'cq_quick_templates'

/** A record that is made again and again. */
export interface QuickTemplate {
  id: string
  name: string
  /** An emoji. */
  icon: string
  type: CategoryRow['type']
  amount: number
  /** Categories and accounts go by their names: one list serves all books of the device. */
  category: string
  account: string
  tag: string
  remark: string
}

/** Nothing on a device that has never kept any. */
export const storedTemplates = () => readCopiedList<QuickTemplate>(KEY, appStorage)

export function storeTemplates(templates: QuickTemplate[]) {
  try {
    makingRoom(() => appStorage.setItem(KEY, JSON.stringify(templates)))
  } catch (cause) {
    throw new Failure('本机存储空间不足，模板没有改变。请清理后重试。', { cause })
  }
  tellChange()
}

/** Records a template for now. A record without a remark says by which `way` it was made. */
export async function bookTemplate(
  { name, type, amount, tag, remark, ...names }: QuickTemplate,
  way: string,
  bookId = getActiveBookId(),
) {
  const [categories, accounts] = await Promise.all([fetchCategories(type), fetchAccounts()])
  const category = categories.find((one) => one.name === names.category) ?? categories[0]
  const account = accounts.find((one) => one.name === names.account) ?? everydayAccounts(accounts)[0]
  return createTransaction({
    expected_book_id: bookId,
    type,
    amount,
    trans_date: formatLocalDate(),
    category_id: category?.id,
    category_name: category?.name,
    category_icon: category?.icon_key,
    account_id: account?.id,
    account_name: account?.name,
    tag: tag || undefined,
    notes: remark || `${name} (${way})`,
  })
}
