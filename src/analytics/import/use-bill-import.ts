import { ref, shallowRef } from 'vue'
import { Failure, sentenceOf } from '@/ledger/failure'
import { importWorkspaceSample, uploadCsvImport } from '@/link/import/import-bills'
import type { ImportResult } from '@/protocol/bill-import'
import { showAppAlert } from '@/ui/dialogs/dialogs'

export function useBillImport(tellImported: () => void) {
  const busy = ref(false)
  const result = shallowRef<ImportResult>()

  async function run(bringBills: () => Promise<ImportResult>) {
    busy.value = true
    result.value = undefined
    try {
      result.value = await bringBills()
      tellImported()
    } catch (error) {
      const sentence = sentenceOf(error)
      void showAppAlert(error instanceof Failure ? `导入失败: ${sentence}` : sentence, '操作失败', '❌')
    } finally {
      busy.value = false
    }
  }

  const importSample = () => run(importWorkspaceSample)

  async function importChosen({ target }: Event) {
    const chooser = target as HTMLInputElement
    const file = chooser.files?.[0]
    if (!file) return
    // Otherwise nobody would hear of it when the same file is chosen again.
    chooser.value = ''
    await run(() => uploadCsvImport(file))
  }

  return { busy, result, importSample, importChosen }
}
