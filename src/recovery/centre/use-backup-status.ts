/*
 * Shows the backup preferences of one account and offers the export, the confirmation and the
 * reminder switch. The preferences are read at the start and then follow two events: one for
 * changes in this page, and the browser's `storage` event for those of other pages. `isDue` and
 * `canConfirm` are derived from them, so an export updates the view through the event and not
 * through its return value.
 */
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { Failure, sentenceOf } from '@/base/failure'
import { getUserKey } from '@/platform/app-storage'
import { listen } from '@/platform/events'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'
import {
  confirmBackupDownload,
  isBackupReminderDue,
  readBackupPreferences,
  setBackupReminders,
} from '../backup/backup-preferences'
import { exportLocalBackup } from '../backup/export-backup'

const NOT_EXPORTED =
  '恢复包未能导出。请保持当前账号，待资料更新完成后重试，并检查存储空间、文件大小和下载权限。原账本未改变。'
const CONTENT =
  '包含普通账目、原始待同步操作、资料、计划和本地附件，不含私密金库；未缓存的云端图片仅保留引用。请妥善保管。'

/** When the ledger was last written into a file, and the way to the next one. */
export function useBackupStatus() {
  // Read once. After a change of account this instance still speaks of the old one, and events of
  // other owners are passed over.
  const owner = getUserKey()
  const preferences = shallowRef(readBackupPreferences(owner))
  const notice = ref('')
  const { busy, attempt } = useDeed()

  onScopeDispose(
    listen('backup:preferences_changed', ({ detail }) => {
      if (detail.owner !== owner) return
      preferences.value = detail.value
      notice.value = detail.persisted ? '' : '备份记录或提醒设置未能保存；这不影响账目或恢复包导出。'
    }),
  )
  // Another page may have made a backup.
  onScopeDispose(
    listen('storage', () => {
      preferences.value = readBackupPreferences(owner, true)
    }),
  )

  const isDue = computed(() => isBackupReminderDue(preferences.value))
  const canConfirm = computed(() => {
    const { attempt: latest, confirmed } = preferences.value
    // With a started download of id `b` and a confirmation for `a`, this is true. Once `b` is
    // confirmed it is false, until a newer attempt has started its download.
    return latest?.status === 'download-started' && latest.id !== confirmed?.attemptId
  })

  function confirm() {
    const { attempt: latest } = preferences.value
    if (latest && confirmBackupDownload(owner, latest.id)) {
      notice.value = '已记录你的保存确认；应用没有读取或验证下载目录。'
    }
  }

  /** Tells whether a file was made. */
  async function exportPackage(readPassword: () => string | undefined) {
    let password: string | undefined
    try {
      // `readPassword` may throw, and its sentence is then shown in a dialog. This happens before
      // the export begins, so no attempt is noted.
      password = readPassword()
    } catch (error) {
      void showAppAlert(sentenceOf(error), '请核对密码', '📦')
      return false
    }
    return attempt('导出异常', async () => {
      const isExported = await exportLocalBackup(password)
      // Compares with `false` strictly, since `undefined` means that the person declined, which is
      // no failure.
      if (isExported === false) throw new Failure(NOT_EXPORTED)
      // The person did not take the file.
      if (!isExported) return
      const safety = password ? '文件已用密码加密，忘记密码无法恢复。' : '文件未加密，'
      void showAppAlert(`已发起离线恢复包下载，请确认文件已保存。${safety}${CONTENT}`, '已发起下载', '📦')
    })
  }

  return {
    preferences,
    notice,
    isDue,
    canConfirm,
    confirm,
    remind: (on: boolean) => setBackupReminders(owner, on),
    isExporting: busy,
    exportPackage,
  }
}
