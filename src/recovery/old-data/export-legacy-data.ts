import { formatLocalDate } from '@/ledger/calendar'
import { saveFile } from '@/ui/save-file'
import { writeLegacyBackup } from './legacy-backup'

/** Hands the old data of this device to the person as a file, and tells whether they took it. */
export async function exportLegacyData(includesUnknownOwner: boolean): Promise<boolean> {
  const text = await writeLegacyBackup(includesUnknownOwner)
  const name = `禾禾记账_旧版恢复备份_${formatLocalDate()}.json`
  return saveFile(name, new Blob([text], { type: 'application/json;charset=utf-8' }))
}
