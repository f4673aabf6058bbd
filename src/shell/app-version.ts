/*
 * Tells which version runs here and whether a newer one is on offer, in one state shared by the
 * whole page. A check takes one of two ways: a plain web page adopts the server's newest release
 * as its own version and remembers it, while any other client keeps its version and only learns of
 * an update.
 */
import { computed, ref } from 'vue'
import { checkAppVersion } from '@/link/releases/releases'
import {
  getClientVersionCode,
  getClientVersionName,
  isPlainWeb,
  rememberClientVersion,
  withV,
} from '@/platform/run-mode'
import type { AppVersionRecord } from '@/protocol/releases'

let shared: ReturnType<typeof createVersionState> | undefined

/** Which version this is and whether there is a newer one: the same for all who ask on this page. */
export const useAppVersion = () => (shared ??= createVersionState())

function createVersionState() {
  const clientVersionName = ref(getClientVersionName())
  const clientVersionCode = ref(getClientVersionCode())
  const latestVersion = ref<AppVersionRecord>()
  const hasUpdate = ref(false)
  const isPureWeb = computed(isPlainWeb)
  const isChecking = ref(false)

  async function syncAppVersion() {
    // A call during a running check returns at once and does not wait for its result.
    if (isChecking.value) return
    isChecking.value = true
    try {
      await (isPureWeb.value ? followServer() : lookForUpdate())
    } catch (error) {
      // A failed check is not passed on to the caller, and the release found earlier stays.
      console.warn('Sync app version failed (silent):', error)
    } finally {
      isChecking.value = false
    }
  }

  /** The server hands out the page itself, so that its newest release is what runs here. */
  async function followServer() {
    const { latest_version } = await checkAppVersion(0, 'all')
    // Without a named release nothing is changed or remembered.
    if (!latest_version?.version_name) return
    clientVersionName.value = withV(latest_version.version_name)
    // A release without a code leaves the former code beside the new name.
    clientVersionCode.value = latest_version.version_code ?? clientVersionCode.value
    latestVersion.value = latest_version
    hasUpdate.value = false
    rememberClientVersion(clientVersionName.value, clientVersionCode.value)
  }

  async function lookForUpdate() {
    clientVersionName.value = getClientVersionName()
    clientVersionCode.value = getClientVersionCode()
    const { has_update, latest_version } = await checkAppVersion()
    // An update that names no release does not count, so latestVersion is set whenever this is
    // true. It may still hold an older find when this is false, so read the two together.
    hasUpdate.value = has_update && latest_version !== null
    if (hasUpdate.value) latestVersion.value = latest_version!
  }

  return {
    clientVersionName,
    clientVersionCode,
    latestVersion,
    hasUpdate,
    isPureWeb,
    isChecking,
    syncAppVersion,
  }
}
