import {
  createInvoiceTitle,
  deleteInvoiceTitle,
  fetchInvoiceTitles,
  setDefaultInvoiceTitle,
  updateInvoiceTitle,
} from '@/link/invoices/invoices'
import type { InvoiceFields, InvoiceTitle } from '@/protocol/invoices'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'

/** The person's invoice titles, which only the server keeps. */
export function useInvoices() {
  const { answer: titles, busy: loading, failure, again: load } = useAnswer(fetchInvoiceTitles)
  const { busy: saving, attempt } = useDeed()

  async function change(failed: string, deed: () => Promise<unknown>, otherwise: string) {
    const isDone = await attempt(failed, deed, otherwise)
    if (isDone) void reload()
    return isDone
  }

  /** What was shown before a change is no longer true, also when nothing newer can be read. */
  async function reload() {
    await load()
    if (failure.value) titles.value = undefined
  }

  /** Without an id it is a new one. */
  async function save(fields: InvoiceFields, id?: string) {
    const deed = () => (id ? updateInvoiceTitle(id, fields) : createInvoiceTitle(fields))
    const isSaved = await change('错误', deed, '保存失败')
    if (isSaved) showToast(id ? '发票抬头已更新' : '发票抬头已添加')
    return isSaved
  }

  async function remove({ id, name }: InvoiceTitle) {
    const isSure = await showAppConfirm(`确定要删除发票抬头「${name}」吗？`, '确认删除', '🗑️')
    if (isSure) await change('删除失败', () => deleteInvoiceTitle(id), '删除发票抬头失败')
  }

  const makeDefault = ({ id }: InvoiceTitle) =>
    change('操作失败', () => setDefaultInvoiceTitle(id), '设置默认抬头失败')

  return { titles, loading, failure, saving, load, save, remove, makeDefault }
}
