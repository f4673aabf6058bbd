import { ref } from 'vue'
import type { CategoryRow } from '@/ledger/types'
import { kept } from '../kept'

/** What the operator records from here. It waits until the next opening; after a save the amount and the notes are empty. */
export const useEntry = kept(() => ({
  showCreateTxModal: ref(false),
  showImportModal: ref(false),
  newTxType: ref<CategoryRow['type']>('EXPENSE'),
  newTxAmount: ref<number | ''>(''),
  /** Nothing as long as nobody has picked a day. */
  newTxDate: ref(''),
  newTxCategoryId: ref<string>(),
  newTxAccountId: ref<string>(),
  newTxNotes: ref(''),
}))
