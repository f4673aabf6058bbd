/*
 * Holds the deeds of the sync centre: to sync, to ask for lasting storage, to ask what became of
 * sent changes, and to cancel one. Each runs through `useDeed`, which supplies its busy state and
 * handles its errors. Sync and storage report in dialogs or a toast, while `query` and `cancel`
 * share one deed and write into `outcome` on the page. Creating it also starts a look for old data
 * and the reopening of unverified conflicts, neither of which holds up the page.
 */
import { ref, shallowRef } from 'vue'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { cancelPendingMutations, reconcileBookSync } from '@/link/sync/reconcile-book'
import { syncNow } from '@/link/sync/sync-engine'
import { refreshSyncCounts, useSyncStatus } from '@/link/sync/sync-status'
import { reopenUnverifiedConflictReviews } from '@/storage/delivery'
import { detectLegacyData, type LegacyDataReport } from '@/storage/old-data/old-data'
import { requestPersistentStorage } from '@/storage/persistence'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { useDeed } from '@/ui/use-deed'

export type SyncCenter = ReturnType<typeof useSyncCenter>

/** What can be done in the sync centre about the way to the server. `refresh` reads the figures of the device anew. */
export function useSyncCenter(refresh: () => Promise<void>) {
  const { syncLabel, totalCount, reviewCount } = useSyncStatus()

  /** What lies on this device in the old form. It stays there, whatever is restored of it. */
  const oldData = shallowRef<LegacyDataReport>()
  // Until this has finished, or when it fails, `oldData` stays empty and `sync` counts its records
  // as 0.
  detectLegacyData()
    .then((report) => (oldData.value = report))
    .catch((error) => console.warn('[LocalStore] 旧数据检测失败:', error))

  const { busy: isSyncing, attempt: attemptSync } = useDeed({ icon: '⚠️' })
  const sync = () =>
    attemptSync(
      '同步异常',
      async () => {
        const isSynced = await syncNow()
        // The counts are brought up to date before they are added up below. With 2 waiting, 1 to
        // check and 4 old records, `rest` is 7, and even a finished sync asks the person to look
        // again.
        await refreshSyncCounts()
        const rest = totalCount.value + reviewCount.value + (oldData.value?.total_records ?? 0)
        if (!isSynced) {
          tell(`${syncLabel.value}。请核对上方待处理状态；本机记账不受影响。`, '同步尚未完成', 'ℹ️')
        } else if (rest) {
          tell('本次同步已结束，仍有待上传、冲突或旧版恢复数据，请核对同步中心提示。', '请继续核对', '☁️')
        } else {
          showToast('当前账本的待同步队列已处理，请定期导出本地备份。')
        }
      },
      '对齐异常',
    )

  const { busy: isAskingToPersist, attempt: attemptToPersist } = useDeed({ icon: '⚠️' })
  const persist = () =>
    attemptToPersist(
      '申请异常',
      async () => {
        const isGranted = await requestPersistentStorage()
        // Reads the figures anew whether or not the wish was granted, so that the page shows the
        // present state.
        await refresh()
        if (isGranted) {
          tell(
            '已获浏览器持久存储授权，可降低浏览器自动回收风险；卸载、清除应用数据或设备故障仍可能丢失本机资料，请保留独立恢复备份。',
            '持久存储已就绪',
            '🛡️',
          )
        } else {
          tell(
            '当前运行环境未准许永久存储（部分浏览器需添加至桌面/书签或手动授权）。请知悉并在必要时定期导出离线 JSON 备份。',
            '未授予永久权限',
            'ℹ️',
          )
        }
      },
      '持久存储请求异常',
    )

  /** What became of the latest question to the server. */
  const outcome = ref('')
  const { busy: isAsking, failure, attempt: attemptToAsk } = useDeed({ inPlace: true })

  const query = () =>
    attemptToAsk('查询失败，请稍后重试', async () => {
      // Clears the last answer first, so that it can't stand beside a new failure.
      outcome.value = ''
      await reconcileBookSync()
      await refresh()
      outcome.value = '发送结果已核对，当前恢复和待处理状态已刷新。'
      // Not waited for: the answer about the sent changes is already complete, and the sync goes
      // on behind it.
      void syncNow()
    })

  const cancel = ({ sync_id, payload }: OutboxEvent) =>
    attemptToAsk('取消失败，原请求继续保留', async () => {
      outcome.value = ''
      const isConfirmed = await showAppConfirm(
        `原始请求：${JSON.stringify(payload)}\n将向云端确认并取消尚未执行的此操作。已执行操作仅确认回执，不会撤销流水。原请求将保留审核记录。`,
        '核对后取消未执行请求',
        '⚠️',
        '确认查询并取消',
        '继续保留',
      )
      // Without a yes nothing is sent, and the change stays as it was.
      if (!isConfirmed) return
      const { acked, cancelled, blocked } = await cancelPendingMutations([sync_id])
      await refresh()
      // The server decides what happens to the request. It may turn out as already done, as
      // cancelled or as still blocked, hence three counts even for a single change.
      outcome.value = `已确认完成 ${acked.length} 项，已取消 ${cancelled.length} 项，仍待核对 ${blocked.length} 项。`
      void syncNow()
    })

  void reopenUnverifiedConflictReviews().catch((error) =>
    console.warn('[Conflicts] 旧冲突未能重新打开:', error),
  )

  return { oldData, isSyncing, sync, isAskingToPersist, persist, outcome, failure, isAsking, query, cancel }
}

/** Whoever reads the notice keeps nobody waiting. */
const tell = (message: string, title: string, icon: string) => void showAppAlert(message, title, icon)
