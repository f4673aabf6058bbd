import { computed, ref } from 'vue'
import { hasStoredUser, isRemoteAuthRequired } from '@/link/login/credentials'
import { isNativeShell } from '@/platform/run-mode'
import { closeAllLayers, open } from './navigation'
import { refreshAllViews } from './refresh-views'

const userStored = ref(false)
const loginExpired = ref(false)

/** Whether the ledger may be shown. In a browser it closes with the login; a shell keeps it open offline. */
export const ledgerUsable = computed(() => userStored.value && !loginExpired.value)
export const isUserStored = computed(() => userStored.value)

export function refreshLoginState() {
  const wasUsable = ledgerUsable.value
  userStored.value = hasStoredUser()
  loginExpired.value = !isNativeShell() && isRemoteAuthRequired()
  if (wasUsable && !ledgerUsable.value) closeAllLayers()
}

export function promptLoginIfNeeded() {
  refreshLoginState()
  if (!userStored.value) open.login = true
}

export function loginSucceeded() {
  refreshLoginState()
  open.login = false
  refreshAllViews()
}
