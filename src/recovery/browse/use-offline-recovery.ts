import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { Failure } from '@/base/failure'
import { useDeed, type Current } from '@/ui/use-deed'
import { downloadRecoveryPackage } from '../package/download-package'
import { decryptRecoveryPackage, isEncryptedRecovery } from '../package/encryption'
import {
  importRecoveryPackage,
  keptPackageFile,
  listRecoveryPackages,
  readRecoveryPackage,
  type RecoveryPackageSummary,
} from '../package/kept-packages'
import { parseRecoveryPackage } from '../package/parse-package'
import { MAX_RECOVERY_BYTES, type RecoveryPackage } from '../package/recovery-package'
import { newestFirst } from './package-sections'

export type OfflineRecovery = ReturnType<typeof useOfflineRecovery>

/** A package to look at, from a file or from this device. Nothing of it touches the ledger unless a check says so. */
export function useOfflineRecovery() {
  const opened = shallowRef<RecoveryPackage>()
  /** The text of the opened package, as long as this device does not keep it. */
  const unkeptText = shallowRef('')
  /** The text of a file that waits for its password. */
  const lockedText = shallowRef('')
  /** What this device keeps, newest first; nothing until it has been read. */
  const kept = shallowRef<RecoveryPackageSummary[]>()
  const notice = ref('')

  const { busy, failure, attempt, giveUp } = useDeed({ inPlace: true })
  /** One thing at a time happens on this page, and lines of its own tell how it went. */
  const act = (work: (current: Current) => Promise<unknown>) =>
    attempt('恢复操作失败，原账本未改变', (current) => {
      notice.value = ''
      return work(current)
    })

  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  async function listKept() {
    const found = await listRecoveryPackages()
    kept.value = found.sort((a, b) => Date.parse(b.exported_at) - Date.parse(a.exported_at))
  }

  /** Back to the beginning. */
  function putAway() {
    giveUp()
    opened.value = undefined
    unkeptText.value = lockedText.value = notice.value = ''
  }

  function choose(file: File) {
    putAway()
    return act(async () => {
      if (file.size > MAX_RECOVERY_BYTES) throw new Failure('恢复包超过 256 MiB，当前版本暂不支持')
      const text = await file.text()
      if (isEncryptedRecovery(text)) lockedText.value = text
      else await preview(text, await parseRecoveryPackage(text), '已验证文件，请核对后确认保存。')
    })
  }

  const decrypt = (password: string) =>
    act(async () => {
      const { text, opened: found } = await decryptRecoveryPackage(lockedText.value, password)
      await preview(text, found, '已在本机解密并校验，请核对后确认保存。')
      lockedText.value = ''
    })

  async function preview(text: string, found: RecoveryPackage, told: string) {
    opened.value = await newestFirst(found)
    unkeptText.value = text
    notice.value = told
  }

  const keep = () =>
    act(async () => {
      await importRecoveryPackage(unkeptText.value, opened.value!.integrity.digest)
      unkeptText.value = ''
      notice.value = '恢复材料已持久保存，可关闭后重新查看。当前账本和待同步队列未改变。'
      await listKept()
    })

  function openKept(id: string) {
    putAway()
    return act(async () => {
      opened.value = await newestFirst(await readRecoveryPackage(id))
    })
  }

  const download = (readPassword: () => string | undefined) =>
    act(async () => {
      const password = readPassword()
      await downloadRecoveryPackage(await keptPackageFile(opened.value!.integrity.digest), password, () => {
        if (isLeft) throw new Failure('恢复窗口已关闭，导出已取消')
      })
    })

  void act(listKept)

  return {
    opened,
    isKept: computed(() => Boolean(opened.value) && !unkeptText.value),
    isLocked: computed(() => lockedText.value !== ''),
    kept,
    notice,
    failure,
    busy,
    act,
    giveUp,
    putAway,
    choose,
    decrypt,
    keep,
    openKept,
    download,
  }
}
