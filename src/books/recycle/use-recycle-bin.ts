import { reactive, shallowRef } from 'vue'
import { sentenceOf } from '@/base/failure'
import { entryMoney } from '@/ledger/money-text'
import type { TransactionRow } from '@/ledger/types'
import {
  fetchDeletedTransactions,
  restoreAllTransactions,
  restoreTransaction,
} from '@/link/records/recycle-bin'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useRequest } from '@/ui/use-request'
import { useDeed } from '@/ui/use-deed'
import { deletedTitle } from './deleted-title'

/** What was deleted in the book, and the ways back. `tellRecovered` hears that something came back. */
export function useRecycleBin(tellRecovered: () => void) {
  /** Nothing until the server has told. */
  const entries = shallowRef<TransactionRow[]>()
  const reading = useRequest()
  const { busy: restoringAll, attempt } = useDeed()
  /** The ids of those on their way back. */
  const restoring = reactive(new Set<string>())

  const load = () =>
    reading.ask(async (current) => {
      entries.value = (await current(fetchDeletedTransactions())).data
    })

  async function restore(entry: TransactionRow) {
    if (restoring.has(entry.id)) return
    restoring.add(entry.id)
    try {
      await restoreTransaction(entry.id)
      entries.value = entries.value?.filter(({ id }) => id !== entry.id)
      tellRecovered()
      const name = `${deletedTitle(entry)} ${entryMoney(entry)}`
      void showAppAlert(`已成功恢复流水【${name}】`, '恢复成功', '✅')
    } catch (error) {
      void showAppAlert(sentenceOf(error, '恢复流水失败'), '错误', '❌')
    } finally {
      restoring.delete(entry.id)
    }
  }

  async function restoreAll() {
    const question = `确认一键恢复回收站中的全部 ${entries.value?.length} 笔流水记录吗？`
    if (!(await showAppConfirm(question, '一键恢复', '🔄'))) return
    const deed = async () => {
      const { message } = await restoreAllTransactions()
      // Some may have to stay.
      entries.value = undefined
      void load()
      tellRecovered()
      void showAppAlert(message || '已成功批量恢复！', '恢复完成', '✅')
    }
    await attempt('错误', deed, '批量恢复失败')
  }

  void load()

  return {
    entries,
    loading: reading.busy,
    failure: reading.failure,
    restoring,
    restoringAll,
    load,
    restore,
    restoreAll,
  }
}
