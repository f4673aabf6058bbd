import { ask } from '@/link/requests/ask'
import { LONGEST_WAIT } from '@/link/requests/request'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'

/** Brings a picture to the server, and hands on where it lies there. */
export function useImageUpload(done: string) {
  const { busy, attempt } = useDeed()

  const handlePushImageUpload = (file: File, place: (url: string) => void) =>
    attempt('错误', async () => {
      const body = new FormData()
      body.set('file', file)
      const { url } = await ask('POST /api/admin/push-notifications/upload-image', { body }, '上传图片失败', {
        patience: LONGEST_WAIT,
      })
      // As it is: each phone knows the server by an address of its own.
      place(url)
      void showAppAlert(done, '提示', '🖼️')
    })

  return { busy, handlePushImageUpload }
}
