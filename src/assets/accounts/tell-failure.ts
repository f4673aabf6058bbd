import { sentenceOf } from '@/ledger/failure'
import { showAppAlert } from '@/ui/dialogs/dialogs'

/** Tells the person why something was not done, and hands the failure on. */
export async function tellingFailure<T>(deed: Promise<T>, what: string): Promise<T> {
  try {
    return await deed
  } catch (error) {
    void showAppAlert(`${what}: ${sentenceOf(error, '请稍后重试')}`, '操作失败', '❌')
    throw error
  }
}
