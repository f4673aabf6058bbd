import { onScopeDispose, reactive, shallowRef, type Ref } from 'vue'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import {
  canCopyPictures,
  copyPicture,
  isTakenByShell,
  savePicture,
  sharePicture,
  type Picture,
} from '@/ui/pictures'
import { useDeed, type Current } from '@/ui/use-deed'
import { drawPoster } from './draw-poster'
import { SHARE_CHANNELS, type ShareChannel } from './share-channels'

export type PosterSharing = ReturnType<typeof usePoster>

interface PosterTexts {
  title: string
  text: string
  fileName: string
}

/** Makes a picture of a report, and saves it, copies it or hands it on. */
export function usePoster({
  content,
  renderBrandQr,
  describe,
}: {
  content: Readonly<Ref<HTMLElement | null>>
  renderBrandQr: () => Promise<void> | undefined
  describe: () => PosterTexts
}) {
  const poster = shallowRef<Picture>()
  const sheet = reactive({ open: false, title: '', message: '' })
  const { busy: capturing, attempt, giveUp } = useDeed()
  // The report itself is drawn: without it there is nothing to draw.
  onScopeDispose(() => {
    if (capturing.value) showToast('账单已关闭，长图没有生成')
    giveUp()
  })

  async function generateReportImage(fileName: string): Promise<Picture | undefined> {
    let drawn: Picture | undefined
    const draw = async (current: Current) => {
      await current(Promise.resolve(renderBrandQr()))
      drawn = await current(drawPoster(content.value!, fileName))
    }
    await attempt('生成失败', draw, '截取账单长图失败，请稍后重试')
    return drawn
  }

  async function shareReport(channel: ShareChannel) {
    const { title, text, fileName } = describe()
    const drawn = await generateReportImage(fileName)
    if (!drawn) return
    poster.value = drawn
    if (channel === 'save') {
      if (!(await keep(drawn, '账单高清长图已成功生成并下载！'))) return
      openSheet(channel, '长图已保存到本地！长按或右键也可直接另存为图片。')
      return
    }
    if (isTakenByShell(channel, text, drawn)) return
    const isShared = await sharePicture(drawn, `禾禾记账 · ${title}`, text)
    const isCopied = await copyPicture(drawn.file)
    if (isShared) return
    openSheet(
      channel,
      isCopied
        ? '高清长图已就绪！手机端可长按图片直接「发送给朋友」或点击下方保存到相册。'
        : '高清长图已生成！长按图片可直接「发送给朋友」或「保存到相册」',
    )
  }

  function openSheet(channel: ShareChannel, message: string) {
    const { title } = SHARE_CHANNELS.find((row) => row.channel === channel)!
    Object.assign(sheet, { open: true, title, message })
  }

  async function saveReportImage() {
    if (poster.value) await keep(poster.value, '账单高清长图已下载到本地！')
  }

  async function copyReportImage() {
    if (!poster.value) return
    if (!canCopyPictures()) {
      const advice = '请长按长图选择「复制」或点击「保存到本地相册」。'
      return showAppAlert(`浏览器暂不支持直接写入图片剪贴板，${advice}`, '提示', 'ℹ️')
    }
    if (!(await copyPicture(poster.value.file))) {
      return showAppAlert('复制图片失败，请长按长图直接发送或保存', '提示', 'ℹ️')
    }
    return showAppAlert(
      '真实账单图片已写入系统剪贴板！可直接前往微信/QQ对话框按 Ctrl+V 粘贴发送图片。',
      '复制成功',
      '📋',
    )
  }

  return { poster, sheet, capturing, shareReport, saveReportImage, copyReportImage }
}

/** Tells whether the person took it. */
async function keep(picture: Picture, told: string): Promise<boolean> {
  const place = await savePicture(picture)
  if (place === 'downloads') showToast(told)
  return Boolean(place)
}
