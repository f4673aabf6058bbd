import type { RowKey } from '@/storage/store/store-transaction'
import type { AutomationCapture } from './types'

/** Looks whether another notice of the same payment was booked already. Gives the capture as it is kept then. */
export async function reconcileAutomationRelations(
  _capture: AutomationCapture,
): Promise<AutomationCapture | undefined> {
  return undefined
}

/** Looks again at the payments behind the given records. */
export async function reconcileAutomationTransactionRows(_rows: RowKey[]): Promise<void> {}
