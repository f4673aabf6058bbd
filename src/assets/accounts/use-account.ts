import { ref } from 'vue'
import { Failure } from '@/base/failure'
import { formatLocalMonth } from '@/ledger/calendar'
import { groupEntriesByDay } from '@/ledger/day-groups'
import { formatMinorUnits } from '@/ledger/money'
import type { AccountRow } from '@/ledger/types'
import { listAccountsWithBalance } from '@/link/assets/account-figures'
import { fetchAssetsSummary } from '@/link/assets/asset-views'
import {
  adjustAccountBalance,
  deleteAdjustmentLog,
  fetchAdjustmentLogs,
  getAdjustmentLogs,
} from '@/link/assets/balance-adjustments'
import { getCurrentBookCurrency } from '@/link/books/books'
import { getFinancialProjection, getProjectedAssets } from '@/link/figures/financial-projection'
import { deleteAccount, updateAccount } from '@/link/metadata/edit-entry-metadata'
import { buildMonthBill, loadMonthBill } from '@/link/records/month-views'
import { syncNow } from '@/link/sync/sync-engine'
import { live } from '@/storage/live'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'

/** An account as the device knows it, with its records of a month and the log of its corrections. */
export function useAccount(id: string) {
  const month = ref(formatLocalMonth())
  const currency = getCurrentBookCurrency()

  const account = live(() => readAccount(id))
  const days = live(() =>
    groupEntriesByDay(buildMonthBill(month.value).days.flatMap(({ items }) => items.filter(isOfAccount))),
  )
  const logs = live(() => getAdjustmentLogs(id))
  const isOfAccount = ({ account_id }: { account_id?: string | null }) => account_id === id

  /** What the server adds arrives in the readings above. */
  const { busy: loading } = useAnswer(() =>
    Promise.all([fetchAssetsSummary(), loadMonthBill(month.value), fetchAdjustmentLogs(id)]),
  )
  const { busy: saving, attempt } = useDeed()

  /** The balance that is corrected, as it stands now. Without one, the reason is thrown. */
  function readBalance() {
    const { value, reason } = getFinancialProjection()
    const found = value?.accounts.find((row) => row.id === id)
    if (!value || !found) throw new Failure(reason || '请先下载完整财务基线再调账，普通记账仍可离线使用')
    const seen = found.current_balance_minor
    return { seen, text: formatMinorUnits(Number(seen), value.currency) }
  }

  return {
    account,
    currency,
    month,
    days,
    logs,
    loading,
    saving,
    readBalance,
    adjust: (balance: string, remark: string, seen: string) =>
      attempt('调整余额未保存', () => adjustAccountBalance(id, balance, remark, seen)),
    saveSettings: (fields: Pick<AccountRow, 'name' | 'sub_title' | 'card_number'>) =>
      attempt('更新账户失败', () => updateAccount(id, fields)),
    remove: () => attempt('删除失败', () => deleteAccount(id)),
    /** The deletion comes back with the feed, which takes it out of this device's own log. */
    removeLog: (logId: string) =>
      attempt('删除留底失败', async () => {
        await deleteAdjustmentLog(id, logId)
        await syncNow()
        await fetchAdjustmentLogs(id)
      }),
  }
}

export interface ShownAccount extends AccountRow {
  /** The balance was worked out here, with every record that waits to be sent. */
  local_projection: boolean
}

function readAccount(id: string): ShownAccount | undefined {
  const account = listAccountsWithBalance().find((known) => known.id === id)
  return account && { ...account, local_projection: getProjectedAssets() !== undefined }
}
