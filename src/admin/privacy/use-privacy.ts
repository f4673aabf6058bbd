import { computed, onScopeDispose, ref, watch } from 'vue'
import { maskPhones } from '@/base/mask-phones'
import { getAdminPrivilegeToken, setAdminPrivilegeToken } from '@/link/login/privileges'
import { ask } from '@/link/requests/ask'
import { createDisposables } from '@/platform/disposables'
import { globalDialog } from '@/ui/dialogs/dialogs'
import { kept } from '../kept'

const TICK = 1_000

/** Whether the operator sees figures, notes and phone numbers in clear, and for how long. */
export const usePrivacy = kept(() => {
  const privilege = ref(getAdminPrivilegeToken())
  const isPrivilegeUnlocked = computed(() => privilege.value !== '')
  const show2FAUnlockModal = ref(false)

  const endsAt = ref(0)
  const now = ref(0)
  const privilegeRemainingSeconds = computed(() => Math.max(0, Math.ceil((endsAt.value - now.value) / 1000)))
  const countdownStr = computed(() => {
    const parts = [Math.floor(privilegeRemainingSeconds.value / 60), privilegeRemainingSeconds.value % 60]
    return parts.map((part) => String(part).padStart(2, '0')).join(':')
  })

  const open2FAUnlockModal = () => (show2FAUnlockModal.value = true)

  /** For a button that leads to a form for the unlocked only. What is done there at last is a `useUnlockedDeed`. */
  function whenUnlocked(deed: () => unknown) {
    if (isPrivilegeUnlocked.value) deed()
    else open2FAUnlockModal()
  }

  /** A text that was made while everything was in clear, and may outlive that. */
  const guardPhones = (text: string) => (isPrivilegeUnlocked.value ? text : maskPhones(text))
  // A question about somebody stays open: only their number goes.
  watch(isPrivilegeUnlocked, () => (globalDialog.message = guardPhones(globalDialog.message)))

  function unlock(token: string, seconds: number) {
    now.value = Date.now()
    endsAt.value = now.value + seconds * 1000
    setAdminPrivilegeToken(token)
  }

  /** A page that was hidden, or slept, has hardly ticked: what counts is the clock. One that was set back counts nothing. */
  function look() {
    const lastLook = now.value
    now.value = Date.now()
    const isOver = privilegeRemainingSeconds.value === 0 || now.value < lastLook
    if (isPrivilegeUnlocked.value && isOver) setAdminPrivilegeToken()
  }

  const { on, interval, dispose } = createDisposables()
  // Others take the right away, too: a login that has ended, or a new one.
  on(window, 'admin:privacy-changed', () => (privilege.value = getAdminPrivilegeToken()))
  on(document, 'visibilitychange', look)
  on(window, 'focus', look)
  interval(look, TICK)
  onScopeDispose(dispose)

  return {
    privilege,
    isPrivilegeUnlocked,
    privilegeRemainingSeconds,
    countdownStr,
    show2FAUnlockModal,
    open2FAUnlockModal,
    whenUnlocked,
    guardPhones,
    unlock,
    handleManualLock,
  }
})

/** Whoever locks sees nothing in clear from this moment on, whether or not the server can be reached. */
function handleManualLock() {
  setAdminPrivilegeToken()
  ask('POST /api/admin/auth/lock-privacy', {}, '').catch(() => {})
}
