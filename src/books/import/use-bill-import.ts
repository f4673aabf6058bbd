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
  const { result, file, busy, attempt } = outlast('bill import', () => ({
    result: shallowRef<ImportResult>(),
    file: shallowRef<File>(),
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
    const [chosen] = takeFiles(event)
    if (!chosen) return
    await run(() => {
      file.value = chosen
      return uploadCsvImport(chosen)
    })
  }

  /** What was left out because the book has something like it were other payments. */
  async function addAlike() {
    const former = result.value!
    const isAdded = await run(() => uploadCsvImport(file.value!, former.alike_lines))
    // They can be added again: what had arrived is not booked twice.
    if (!isAdded) result.value = former
  }

  return { busy, result, importSample, importChosen, addAlike }
}
