import { computed, ref } from 'vue'
import { hasStoredUser, isRemoteAuthRequired } from '@/link/login/credentials'
import { storedUserId } from '@/platform/app-storage'
import { WEB_ENTRY_ID } from '@/platform/run-mode'
import { closeAllLayers, open, show } from './navigation'
import { refreshAllViews } from './refresh-views'

/** Whose ledger is open here, or the empty text. */
export const reader = ref('')
export const isUserStored = ref(false)

export const ledgerUsable = computed(() => reader.value !== '')

/** A sign-out and another person's login close all that is open. Whoever signs in again goes on where they were. */
export function refreshLoginState() {
  const former = reader.value
  isUserStored.value = hasStoredUser()
  reader.value = mayRead() ? storedUserId() : ''
  if (former && reader.value !== former) closeAllLayers()
}

/** The ledger is open where it is kept, with a login or without. The web-entry page is made for borrowed browsers. */
const mayRead = () => !WEB_ENTRY_ID || !isRemoteAuthRequired()

export function promptLoginIfNeeded() {
  refreshLoginState()
  if (!ledgerUsable.value) show('login')
}

export function loginSucceeded() {
  refreshLoginState()
  open.login = false
  refreshAllViews()
}
