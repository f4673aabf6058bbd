import { computed } from 'vue'
import { entryMoney } from '@/ledger/money-text'
import type { TransactionRow } from '@/ledger/types'
import {
  fetchDeletedTransactions,
  restoreAllTransactions,
  restoreTransaction,
} from '@/link/records/recycle-bin'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'
import { deletedTitle } from './deleted-title'

/** What was deleted in the book, and the ways back. */
export function useRecycleBin() {
  const { answer: deleted, busy: loading, failure, again: load } = useAnswer(fetchDeletedTransactions)
  const { isBusyWith, attempt } = useDeed()
  const entries = computed(() => deleted.value?.data)
  const isRestoringAll = computed(() => isBusyWith('all'))

  const restore = (entry: TransactionRow) =>
    attempt(
      '错误',
      async () => {
        await restoreTransaction(entry.id)
        deleted.value = { data: entries.value!.filter(({ id }) => id !== entry.id) }
        const name = `${deletedTitle(entry)} ${entryMoney(entry)}`
        showToast(`已成功恢复流水【${name}】`)
      },
      '恢复流水失败',
      entry.id,
    )

  async function restoreAll() {
    const question = `确认一键恢复回收站中的全部 ${entries.value?.length} 笔流水记录吗？`
    if (!(await showAppConfirm(question, '一键恢复', '🔄'))) return
    await attempt('错误', bringAllBack, '批量恢复失败', 'all')
  }

  async function bringAllBack() {
    const { message } = await restoreAllTransactions()
    // Some may have to stay.
    deleted.value = undefined
    void load()
    void showAppAlert(message || '已成功批量恢复！', '恢复完成', '✅')
  }

  return {
    entries,
    loading,
    failure,
    isRestoring: ({ id }: TransactionRow) => isRestoringAll.value || isBusyWith(id),
    isRestoringAll,
    load,
    restore,
    restoreAll,
  }
}
