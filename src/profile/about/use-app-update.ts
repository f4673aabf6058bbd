import { computed, onScopeDispose, ref } from 'vue'
import { checkAppVersion, trackDownload } from '@/link/releases/releases'
import { androidBridge, askShell } from '@/platform/bridges'
import { getClientPlatform, isNativeRuntime, isPlainWeb } from '@/platform/run-mode'
import { useAppVersion } from '@/shell/app-version'
import { waitingInvitation } from '@/shell/login/invitation'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useAnswer } from '@/ui/use-answer'
import { isWebAddress } from './web-address'

/** The browser tells nothing of a download: it counts as begun for so long. */
const DOWNLOAD_BEGINS = 2_000

/** Whether the server has a newer release for this device, and the ways to get it. */
export function useAppUpdate() {
  const isWeb = isPlainWeb()
  const platform = getClientPlatform()
  const { clientVersionName, clientVersionCode, syncAppVersion } = useAppVersion()

  const { answer, failure, again } = useAnswer(askForRelease, '检查版本更新失败')
  const latest = computed(() => answer.value?.latest_version ?? undefined)
  const isForced = computed(() => !isWeb && Boolean(latest.value?.is_force))
  const downloading = ref(false)

  let downloadEnds: ReturnType<typeof setTimeout>
  onScopeDispose(() => clearTimeout(downloadEnds))

  /** The page itself is always the newest: what a browser can get is the application for phones. */
  async function askForRelease() {
    if (!isWeb) return checkAppVersion()
    const found = await checkAppVersion(0, 'android')
    void syncAppVersion()
    return found
  }

  function check() {
    downloading.value = false
    answer.value = undefined
    void again()
  }

  /** The shell fetches the package and offers to install it; a browser downloads a file. */
  function download() {
    const address = latest.value?.download_url
    if (!countDownload(address)) return
    downloading.value = true
    if (androidBridge()?.downloadAndInstallApk) return installInShell(address)
    downloadFile(address)
    downloadEnds = setTimeout(() => (downloading.value = false), DOWNLOAD_BEGINS)
  }

  function downloadInBrowser() {
    const address = latest.value?.download_url || latest.value?.backup_download_url
    if (!countDownload(address)) return
    const bridge = androidBridge()
    // A shell that can't open the browser fetches the package itself.
    if (bridge?.downloadAndInstallApk && !bridge.openInExternalBrowser) installInShell(address)
    else if (isNativeRuntime()) openOutside(address)
    else downloadFile(address)
  }

  function countDownload(address?: string): address is string {
    if (!isWebAddress(address)) {
      void showAppAlert('下载链接无效，请联系管理员')
      return false
    }
    const invite_code = waitingInvitation() || undefined
    const version_code = String(latest.value?.version_code || '')
    void trackDownload({ platform, version_code, invite_code, user_agent: navigator.userAgent })
    return true
  }

  return {
    isWeb,
    platform,
    clientVersionName,
    clientVersionCode,
    answer,
    latest,
    isForced,
    failure,
    downloading,
    check,
    download,
    downloadInBrowser,
  }
}

function installInShell(address: string) {
  const isTaken = askShell(() => {
    androidBridge()!.downloadAndInstallApk!(address)
    return true
  }, 'AndroidBridge call failed, falling back to browser:')
  if (!isTaken) openOutside(address)
}

function openOutside(address: string) {
  const isOpened = askShell(() => {
    androidBridge()!.openInExternalBrowser!(address)
    return true
  })
  if (!isOpened) window.open(address, '_blank', 'noopener,noreferrer')
}

function downloadFile(address: string) {
  const ending = /\.(apk|hap|exe|msi|dmg|zip)(?=$|[?#])/i.exec(address)?.[0] ?? ''
  const link = Object.assign(document.createElement('a'), {
    href: address,
    download: `禾禾记账${ending}`,
    target: '_blank',
    rel: 'noopener noreferrer',
  })
  link.click()
}
