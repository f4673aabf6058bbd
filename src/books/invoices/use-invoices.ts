import { shallowRef } from 'vue'
import {
  createInvoiceTitle,
  deleteInvoiceTitle,
  fetchInvoiceTitles,
  setDefaultInvoiceTitle,
  updateInvoiceTitle,
} from '@/link/invoices/invoices'
import type { InvoiceFields, InvoiceTitle } from '@/protocol/invoices'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useRequest } from '@/ui/use-request'

/** The person's invoice titles, which only the server keeps. */
export function useInvoices() {
  /** Nothing until the server has told. */
  const titles = shallowRef<InvoiceTitle[]>()
  const reading = useRequest()
  const changing = useRequest()

  const load = () => reading.ask(async (current) => (titles.value = await current(fetchInvoiceTitles())))

  /** Tells whether it was done. */
  async function change(deed: () => Promise<unknown>, failed: string, otherwise: string) {
    const isDone = await changing.act(deed, otherwise)
    if (changing.failure.value) void showAppAlert(changing.failure.value, failed, '❌')
    if (isDone) void load()
    return isDone
  }

  /** Without an id it is a new one. */
  async function save(fields: InvoiceFields, id?: string) {
    const isSaved = await change(
      () => (id ? updateInvoiceTitle(id, fields) : createInvoiceTitle(fields)),
      '错误',
      '保存失败',
    )
    if (isSaved) void showAppAlert(id ? '发票抬头已更新' : '发票抬头已添加', '成功', '✅')
    return isSaved
  }

  async function remove({ id }: InvoiceTitle) {
    const isSure = await showAppConfirm('确定要删除此发票抬头吗？', '确认删除')
    if (isSure) await change(() => deleteInvoiceTitle(id), '删除失败', '删除发票抬头失败')
  }

  const makeDefault = ({ id }: InvoiceTitle) =>
    change(() => setDefaultInvoiceTitle(id), '操作失败', '设置默认抬头失败')

  void load()

  return { titles, loading: reading.busy, saving: changing.busy, load, save, remove, makeDefault }
}
