import { ref } from 'vue'
import { open } from './navigation'

/** Whose page the account's layer shows; without a name the first account's. */
export const shownAccount = ref('')

export function openAccount(id: string) {
  shownAccount.value = id
  open.account = true
}
