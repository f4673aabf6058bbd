import { codeOf, sentenceOf } from '@/base/failure'
import { readHeldLedger } from '@/link/login/held-ledger'
import { LEDGER_UNPROVEN } from '@/link/requests/api-errors'
import type { HeldLedger, LoginResponse } from '@/protocol/people'
import { showAppConfirm } from '@/ui/dialogs/dialogs'

/**
 * Whoever had an account that the server has lost goes on with the ledger of this device. If they would get another one in its
 * place they hear so first, and may think better of it.
 */
export async function askBeforeAnew(
  phone: string,
  signIn: (held?: HeldLedger) => Promise<LoginResponse>,
): Promise<LoginResponse | undefined> {
  try {
    return await signIn(readHeldLedger(phone))
  } catch (error) {
    if (codeOf(error) !== LEDGER_UNPROVEN) throw error
    const isWanted = await showAppConfirm(sentenceOf(error, ''), '这台设备上还有您的账本', '⚠️', '打开新账本')
    return isWanted ? signIn() : undefined
  }
}
