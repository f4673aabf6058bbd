import { ref } from 'vue'

/** True while the app lock hides the ledger; no request carries the login meanwhile. */
export const appLocked = ref(false)
