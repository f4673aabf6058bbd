/*
 * Runs a bill import, from the sample or from a chosen CSV file, and keeps its result for the
 * page. Both ways end in the same run, which tells the caller once bills have arrived and shows an
 * alert when the import failed.
 */
import { shallowRef } from 'vue'
import { importWorkspaceSample, uploadCsvImport } from '@/link/import/import-bills'
import type { ImportResult } from '@/protocol/bill-import'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useRequest } from '@/ui/use-request'

export function useBillImport(tellImported: () => void) {
  const { busy, failure, act } = useRequest()
  const result = shallowRef<ImportResult>()

  async function run(bringBills: () => Promise<ImportResult>) {
    await act(async () => {
      // Cleared first, so that a failed import does not leave the previous result standing.
      result.value = undefined
      result.value = await bringBills()
      tellImported()
    })
    if (failure.value) void showAppAlert(`导入失败: ${failure.value}`, '操作失败', '❌')
  }

  /** Whoever looks around finds them among the family's own figures afterwards. */
  async function importSample() {
    const question = '样本是 12 笔虚构的账，会记进当前账本，计入余额和统计。确定要载入吗？'
    if (await showAppConfirm(question, '载入样本账单', '📄', '载入样本')) await run(importWorkspaceSample)
  }

  async function importChosen({ target }: Event) {
    const chooser = target as HTMLInputElement
    // The file is taken before the chooser is emptied below, as emptying it also empties its list
    // of files.
    const file = chooser.files?.[0]
    if (!file) return
    // Otherwise nobody would hear of it when the same file is chosen again.
    chooser.value = ''
    await run(() => uploadCsvImport(file))
  }

  return { busy, result, importSample, importChosen }
}
