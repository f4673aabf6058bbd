import { showAppAlert } from '@/ui/dialogs/dialogs'
import { MOST_RECEIPTS, prepareReceiptAttachments } from './prepare-receipts'

/** A record that is being written, as far as its receipts go. */
export interface WithReceipts {
  /** The addresses of its pictures. */
  receipts: string[]
  /** New ones are on their way to the device's store. */
  isKeepingReceipts: boolean
}

/** Adds the pictures to the record for which they were chosen, whatever is written by then. */
export async function attachReceipts(record: WithReceipts, files: readonly File[]) {
  if (record.isKeepingReceipts || !files.length) return
  const present = record.receipts.length
  if (present + files.length > MOST_RECEIPTS) {
    const message = `单笔明细最多支持上传 ${MOST_RECEIPTS} 张凭证图片 (当前已有 ${present} 张)`
    void showAppAlert(message, '提示', '⚠️')
    return
  }
  record.isKeepingReceipts = true
  try {
    const added = await prepareReceiptAttachments(files)
    record.receipts = [...new Set([...record.receipts, ...added])]
  } catch (error) {
    void showAppAlert((error as Error).message || '凭证尚未保存到本机', '保存失败', '❌')
  } finally {
    record.isKeepingReceipts = false
  }
}

export function removeReceipt(record: WithReceipts, receipt: string) {
  record.receipts = record.receipts.filter((other) => other !== receipt)
}
