import { sentenceOf } from '@/base/failure'
import { entryMoney } from '@/ledger/money-text'
import { getCurrentBookCurrency } from '@/link/books/books'
import { bookTemplate, storedTemplates, type QuickTemplate } from '@/link/templates/quick-templates'
import { isNativeShell } from '@/platform/run-mode'
import { getActiveBookId } from '@/storage/active-book'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { ledgerUsable } from '../login-state'

/** Books a template at once, as the widget on a phone's home screen asks for it. */
export async function quickRecordFromTemplate(id: string | null) {
  const templates = storedTemplates() ?? []
  const template = templates.find((one) => one.id === id) ?? templates[0]
  if (!template || !ledgerUsable.value) return
  const bookId = getActiveBookId()
  // The widget belongs to the shell. Anywhere else the link may come from a stranger's page.
  const asks = !isNativeShell()
  if (asks && !(await isMeant(template))) return
  try {
    const record = await bookTemplate(template, '小组件闪电入账', bookId)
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
