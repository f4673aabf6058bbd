import { formatLocalDate } from '@/ledger/calendar'
import { sentenceOf } from '@/base/failure'
import { entryMoney } from '@/ledger/money-text'
import type { CategoryRow } from '@/ledger/types'
import { getCurrentBookCurrency } from '@/link/books/books'
import { readCopiedList } from '@/link/copies/local-copies'
import { fetchAccounts, fetchCategories } from '@/link/metadata/entry-metadata'
import { createTransaction } from '@/link/records/entries'
import { isNativeShell } from '@/platform/run-mode'
import { getActiveBookId } from '@/storage/active-book'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { ledgerUsable } from '../login-state'

interface QuickTemplate {
  id: string
  name: string
  type: CategoryRow['type']
  amount: number
  /** Categories and accounts go by their names. */
  category: string
  account: string
  tag?: string
  remark?: string
}

/** Books a template at once, as the widget on a phone's home screen asks for it. */
export async function quickRecordFromTemplate(id: string | null) {
  const templates = readCopiedList<QuickTemplate>('cq_quick_templates') ?? []
  const template = templates.find((one) => one.id === id) ?? templates[0]
  if (!template || !ledgerUsable.value) return
  const bookId = getActiveBookId()
  // The widget belongs to the shell. Anywhere else the link may come from a stranger's page.
  const asks = !isNativeShell()
  if (asks && !(await isMeant(template))) return
  try {
    const record = await book(template, bookId)
    if (!ledgerUsable.value) return
    const message = `已通过桌面小组件极速入账【${template.name}】${entryMoney(record)}！`
    showToast(message)
  } catch (error) {
    console.warn('Widget quick record error:', error)
    if (asks) void showAppAlert(sentenceOf(error), '入账失败', '❌')
  }
}

function isMeant({ name, type, amount }: QuickTemplate) {
  const sum = entryMoney({ amount, currency: getCurrentBookCurrency() })
  const kind = type === 'INCOME' ? '收入' : '支出'
  return showAppConfirm(`按模板【${name}】记一笔${kind} ${sum}？`, '闪电入账', '⚡', '入账')
}

async function book({ name, type, amount, tag, remark, ...names }: QuickTemplate, bookId: string) {
  const [categories, accounts] = await Promise.all([fetchCategories(type), fetchAccounts()])
  const category = categories.find((one) => one.name === names.category) ?? categories[0]
  const account = accounts.find((one) => one.name === names.account) ?? accounts[0]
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
    notes: remark || `${name} (小组件闪电入账)`,
  })
}
