import { shallowRef } from 'vue'
import { importWorkspaceSample, uploadCsvImport } from '@/link/import/import-bills'
import { syncNow } from '@/link/sync/sync-engine'
import type { ImportResult } from '@/protocol/bill-import'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { outlast } from '@/ui/outlast'
import { takeFiles } from '@/ui/take-files'
import { useDeed } from '@/ui/use-deed'

/** What an import led to stays until the next one begins, and that waits for this one: also when the dialog closes. */
export function useBillImport() {
  const { result, busy, attempt } = outlast('bill import', () => ({
    result: shallowRef<ImportResult>(),
    ...useDeed(),
  }))

  const run = (bringBills: () => Promise<ImportResult>) =>
    attempt('导入失败', async () => {
      result.value = undefined
      result.value = await bringBills()
      // The bills are on the server so far.
      void syncNow()
    })

  /** Whoever looks around finds them among the family's own figures afterwards. */
  async function importSample() {
    const question = '样本是 12 笔虚构的账，会记进当前账本，计入余额和统计。确定要载入吗？'
    if (await showAppConfirm(question, '载入样本账单', '📄', '载入样本')) await run(importWorkspaceSample)
  }

  async function importChosen(event: Event) {
    const [file] = takeFiles(event)
    if (file) await run(() => uploadCsvImport(file))
  }

  return { busy, result, importSample, importChosen }
}
