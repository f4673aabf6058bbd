import { listen } from '@/platform/events'
import { showAppAlert } from '@/ui/dialogs/dialogs'

/** Tells of pictures that the server will never take. The result ends it. */
export const installReceiptNotices = () =>
  listen('sync:receipt_refused', ({ detail: { filename, refusal } }) => {
    const message = `「${filename}」没有上传：${refusal}。图片仍保存在本机，账目不受影响。`
    void showAppAlert(message, '凭证只在本机', '⚠️')
  })
