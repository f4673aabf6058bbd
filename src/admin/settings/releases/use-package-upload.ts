/*
 * Holds the form of a package and uploads it to be published. An upload starts with the check of
 * the form, can be stopped by the signal of `line`, and on success closes the dialog and calls
 * `published`. Closing by hand is refused during a server build and needs a yes during an upload.
 */
import { ref, watch } from 'vue'
import { ask } from '@/link/requests/ask'
import type { AppVersionRecord } from '@/protocol/releases'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { kept } from '../../kept'
import { useUnlockedDeed } from '../../privacy/use-unlocked-deed'
import {
  findPackageGap,
  newPackageForm,
  readPackageForm,
  type PackageForm,
  type PackageTarget,
} from './package-form'
import { useServerBuild } from './use-server-build'

/** For 200 MB on a slow line. The server waits as long. */
const LONGEST_UPLOAD = 60 * 60_000

/** The package that is about to be published. */
export const usePackageForm = kept(() => {
  const showManualReleaseModal = ref(false)
  /** First it is told how a package is made, then one is uploaded. */
  const manualReleaseMode = ref<'build' | 'upload'>('build')
  const packageForm = ref<PackageForm>()

  function openManualReleaseModal(target: PackageTarget, releases: readonly AppVersionRecord[]) {
    // Each opening starts with a new form, so files chosen earlier are gone.
    packageForm.value = newPackageForm(target, releases)
    manualReleaseMode.value = 'build'
    showManualReleaseModal.value = true
  }

  return { showManualReleaseModal, manualReleaseMode, packageForm, openManualReleaseModal }
})

export function usePackageUpload(published: () => unknown) {
  const { showManualReleaseModal, packageForm } = usePackageForm()
  const { isBuilding, forgetBuild } = useServerBuild()
  const { busy: uploadingApk, attempt, giveUp } = useUnlockedDeed()
  /** How much of it is with the server, from 0 to 1. */
  const progress = ref(0)
  let line = new AbortController()

  // Happens on opening as well as on closing.
  watch(showManualReleaseModal, forgetBuild)

  async function closeManualReleaseModal() {
    if (isBuilding.value) return
    if (uploadingApk.value) {
      const question = '安装包还没有传完。现在关闭，它就不会发布。'
      // The upload goes on while the question is open, and a no leaves it alone.
      if (!(await showAppConfirm(question, '停止上传', '⚠️', '停止上传', '继续上传'))) return
      giveUp()
      // Ends the request itself, which would go on behind a closed dialog.
      line.abort()
    }
    showManualReleaseModal.value = false
  }

  async function handleUploadApk() {
    const gap = findPackageGap(packageForm.value!)
    // Has to come first, as packing the form relies on both files being there.
    if (gap) return showAppAlert(gap)
    await attempt(
      '错误',
      async (current) => {
        progress.value = 0
        // An aborted controller stays aborted, so each upload needs its own. It is made before the
        // evidence is read, so that a stop during the reading counts, too.
        line = new AbortController()
        const body = await readPackageForm(packageForm.value!)
        const way = {
          signal: line.signal,
          patience: LONGEST_UPLOAD,
          onProgress: (share: number) => (progress.value = share),
        }
        await current(ask('POST /api/admin/versions/upload-apk', { body }, '上传并部署 APK 失败', way))
        // A failed request throws before this line, which leaves the dialog and its form for
        // another try.
        showManualReleaseModal.value = false
        published()
        void showAppAlert('APK 安装包上传并发布成功！', '发布成功', '🎉')
      },
      '上传发布失败',
    )
  }

  return { uploadingApk, progress, closeManualReleaseModal, handleUploadApk }
}
