import { reactive } from 'vue'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'
import { MOST_RECEIPTS, prepareReceiptAttachments } from './prepare-receipts'

/** A record that is being written, as far as its receipts go. */
export interface WithReceipts {
  /** The addresses of its pictures. */
  receipts: string[]
}

export function useReceipts(record: WithReceipts, bookId: string) {
  const { busy: keeping, attempt } = useDeed()

  async function add(files: readonly File[]) {
    const present = record.receipts.length
    if (present + files.length > MOST_RECEIPTS) {
      const message = `单笔明细最多支持上传 ${MOST_RECEIPTS} 张凭证图片 (当前已有 ${present} 张)`
      return showAppAlert(message, '提示', '⚠️')
    }
    const keep = async () => {
      const added = await prepareReceiptAttachments(files, bookId)
      record.receipts = [...new Set([...record.receipts, ...added])]
    }
    await attempt('保存失败', keep, '凭证尚未保存到本机')
  }

  function remove(receipt: string) {
    record.receipts = record.receipts.filter((other) => other !== receipt)
  }

  /** False while new pictures are on their way to the device's store: a record saved now would lack them. */
  function areKept(): boolean {
    if (!keeping.value) return true
    void showAppAlert('凭证正在保存到本机，完成后即可记账，无需等待网络。', '正在保存凭证', 'ℹ️')
    return false
  }

  return reactive({ keeping, add, remove, areKept })
}
