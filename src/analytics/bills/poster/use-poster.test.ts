import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { later, until } from '@/link/test-household'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { toast } from '@/ui/dialogs/toast'
import type { Picture } from '@/ui/pictures'
import { saveFile } from '@/ui/save-file'
import { drawPoster } from './draw-poster'
import { usePoster } from './use-poster'

vi.mock('./draw-poster', () => ({ drawPoster: vi.fn() }))
vi.mock('@/ui/save-file', () => ({ saveFile: vi.fn(async () => true) }))

const NAME = '禾禾记账_3月财务月报.png'
const PICTURE: Picture = {
  file: new File(['png'], NAME, { type: 'image/png' }),
  address: 'data:image/png;base64,cG5n',
}

let scope = effectScope()

const openReport = () =>
  scope.run(() =>
    usePoster({
      content: ref(document.createElement('div')),
      renderBrandQr: async () => {},
      describe: () => ({ title: '3月总账单', text: '总支出 ¥1.00', fileName: NAME }),
    }),
  )!

beforeEach(() => {
  scope = effectScope()
  vi.mocked(drawPoster).mockReset().mockResolvedValue(PICTURE)
  vi.mocked(saveFile).mockReset()
})
afterEach(() => {
  scope.stop()
  cancelDialog()
  delete window.AndroidBridge
  vi.unstubAllGlobals()
})

/** A browser that can share and copy as far as it is told. */
function stubBrowser({ share, write }: { share?: () => Promise<void>; write?: () => Promise<void> }) {
  vi.stubGlobal('navigator', { canShare: () => Boolean(share), share, clipboard: { write } })
  vi.stubGlobal('ClipboardItem', vi.fn())
}

test('a phone takes the picture with its text, and nothing opens', async () => {
  const shareImageToChannel = vi.fn()
  window.AndroidBridge = { shareImageToChannel }
  const { shareReport, sheet } = openReport()
  await shareReport('wechat')
  expect(shareImageToChannel).toHaveBeenCalledWith('wechat', '总支出 ¥1.00', PICTURE.address)
  expect(sheet.open).toBe(false)
})

test('a gallery that refuses the picture gives way to a download', async () => {
  const saveImageToGallery = vi.fn()
  window.AndroidBridge = { saveImageToGallery }
  const { shareReport, sheet } = openReport()
  await shareReport('save')
  expect(saveImageToGallery).toHaveBeenCalledWith(PICTURE.address, NAME)
  expect(saveFile).not.toHaveBeenCalled()
  expect(sheet).toMatchObject({ open: true, title: '账单长图海报' })

  saveImageToGallery.mockImplementation(() => {
    throw new Error('no permission')
  })
  await shareReport('save')
  expect(saveFile).toHaveBeenCalledWith(NAME, PICTURE.file)
})

const done = async () => {}
const refused = async () => {
  throw new Error('NotAllowedError')
}

test.each([
  ['shares', { share: done, write: done }, undefined],
  ['is told not to share, but copies', { share: refused, write: done }, '高清长图已就绪！'],
  ['can do neither', {}, '高清长图已生成！'],
  ['refuses to copy', { write: refused }, '高清长图已生成！'],
])('a browser that %s', async (_, abilities, message) => {
  stubBrowser(abilities)
  const { shareReport, sheet } = openReport()
  await shareReport('qq')
  expect(sheet.open).toBe(Boolean(message))
  expect(sheet.message).toContain(message ?? '')
})

test('a picture that fails is told, and two presses make one', async () => {
  const drawing = later<Picture>()
  vi.mocked(drawPoster).mockReturnValue(drawing.promise)
  const { shareReport, sheet, capturing } = openReport()
  const presses = [shareReport('save'), shareReport('save')]
  expect(capturing.value).toBe(true)
  await until(() => vi.mocked(drawPoster).mock.calls.length > 0)
  drawing.fail(new Error('canvas'))
  await Promise.all(presses)
  expect(drawPoster).toHaveBeenCalledOnce()
  expect(globalDialog).toMatchObject({ title: '生成失败', message: '截取账单长图失败，请稍后重试' })
  expect([sheet.open, capturing.value]).toEqual([false, false])
})

test('whoever closes the report too early reads that there is no picture', async () => {
  const drawing = later<Picture>()
  vi.mocked(drawPoster).mockReturnValue(drawing.promise)
  const saved = openReport().shareReport('save')
  scope.stop()
  expect(toast.message).toBe('账单已关闭，长图没有生成')
  drawing.settle(PICTURE)
  await saved
  expect(saveFile).not.toHaveBeenCalled()
})
