import { codeOf, sentenceOf } from '@/base/failure'
import { LEDGER_UNPROVEN } from '@/link/requests/api-errors'
import type { LoginResponse } from '@/protocol/people'
import { showAppConfirm } from '@/ui/dialogs/dialogs'

/** Whoever would get an empty ledger in the place of the one on this device hears so first, and may think better of it. */
export async function askBeforeAnew(signIn: (anew: boolean) => Promise<LoginResponse>) {
  try {
    return await signIn(false)
  } catch (error) {
    if (codeOf(error) !== LEDGER_UNPROVEN) throw error
    const isWanted = await showAppConfirm(
      sentenceOf(error, ''),
      '这台设备上还有您的账本',
      '⚠️',
      '仍要注册',
      '先去导出',
    )
    return isWanted ? signIn(true) : undefined
  }
}
