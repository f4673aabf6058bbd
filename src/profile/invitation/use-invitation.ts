import { computed, ref, watch, type Ref } from 'vue'
import { fetchAuthConfig } from '@/link/login/sign-in'
import { fetchInviteInfo, inviteLink } from '@/link/people/invitation'
import { readSignedInUser } from '@/link/people/signed-in-user'
import { isOnlyHere } from '@/link/requests/addresses'
import { writeClipboard } from '@/ui/copy-text'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import {
  canCopyPictures,
  copyPicture,
  isTakenByShell,
  makePicture,
  savePicture,
  sharePicture,
} from '@/ui/pictures'
import { drawQrCode } from '@/ui/qr-code'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'
import { drawInvitation } from './draw-invitation'
import { POSTER } from './poster-texts'

const FILE_NAME = '禾禾记账_专属邀请海报'

const SAVED = {
  gallery: '专属海报已成功保存至手机系统相册！',
  downloads: '专属海报已下载到本地！快分享给好友吧～',
}

/** `app` is where the person goes on by hand. */
export const CHANNELS = [
  { channel: 'wechat', caption: '微信分享', icon: 'wechat', app: '微信好友' },
  { channel: 'moments', caption: '朋友圈', icon: 'moments', app: '微信朋友圈' },
  { channel: 'qq', caption: 'QQ 好友', icon: 'qq', app: 'QQ 好友' },
]

/** A person's own invitation, and the ways to pass it on. */
export function useInvitation(qrCode: Readonly<Ref<HTMLCanvasElement | null>>) {
  const { answer: info, failure } = useAnswer(fetchInviteInfo)
  const { answer: offers } = useAnswer(fetchAuthConfig)
  const { isBusyWith, attempt } = useDeed()

  // The login has left the code on the device.
  const code = computed(() => info.value?.invite_code ?? readSignedInUser().invite_code ?? '')
  const link = computed(() => inviteLink(code.value, info.value))
  const isKnown = computed(() => Boolean(info.value || failure.value))

  const isDrawn = ref(false)
  watch([qrCode, () => isKnown.value && link.value], async ([canvas, address]) => {
    if (!canvas || !address) return
    isDrawn.value = false
    await drawQrCode(canvas, address, POSTER.logo).catch((error) =>
      console.warn('Failed to render QR Code:', error),
    )
    isDrawn.value = true
  })

  const drawPoster = async (name = FILE_NAME) =>
    makePicture(await drawInvitation(code.value, qrCode.value!), `${name}.png`)

  const save = () =>
    attempt(
      '保存失败',
      async () => {
        const place = await savePicture(await drawPoster(`${FILE_NAME}_${code.value}`))
        if (place) showToast(SAVED[place])
      },
      '海报生成失败，请重试',
      'saving',
    )

  const copyPoster = () =>
    attempt(
      '复制失败',
      async () => {
        const isCopied = canCopyPictures() && (await copyPicture(drawPoster().then(({ file }) => file)))
        if (!isCopied) return copyLink()
        showToast('专属海报图片已写入系统剪贴板！可直接前往微信或聊天窗口长按粘贴发送。')
      },
      undefined,
      'copying',
    )

  const copyLink = () =>
    copyWords(
      [
        '【禾禾记账】我在用它记账，邀请你一起来！',
        `邀请码：${code.value}`,
        '扫描海报上的二维码，或打开下面的链接注册：',
        link.value,
      ].join('\n'),
      '专属邀请链接与口令已成功复制到剪贴板！可直接粘贴发送给好友。',
    )

  const share = (channel: string) =>
    attempt(
      '分享失败',
      async () => {
        const words = `【禾禾记账】邀请你一起记账，我的邀请码是 ${code.value}\n注册链接：${link.value}`
        // Without a picture the words still find their way.
        const poster = await drawPoster().catch(
          (error) => void console.warn('Failed to draw canvas poster:', error),
        )
        if (isTakenByShell(channel, words, poster)) return
        if (poster && (await sharePicture(poster, '禾禾记账 · 专属邀请', words))) return
        const { app } = CHANNELS.find((row) => row.channel === channel)!
        await copyWords(
          words,
          `已成功复制专属邀请口令与下载链接！请打开【${app}】直接粘贴发送给好友即可完成邀请～`,
        )
      },
      undefined,
      'sharing',
    )

  async function copyWords(words: string, told: string) {
    if (await writeClipboard(words)) showToast(told)
    else void showAppAlert(`专属邀请码：${code.value}\n链接：${link.value}`, '邀请口令', '🎁')
  }

  return {
    code,
    /** How many friends have come; nothing until the server has told. */
    count: computed(() => info.value && (info.value.invite_count ?? 0)),
    isDrawn,
    isSaving: computed(() => isBusyWith('saving')),
    isCopying: computed(() => isBusyWith('copying')),
    isOnlyHere: computed(() => isKnown.value && isOnlyHere(link.value)),
    isClosed: computed(() => offers.value?.allow_password_register === false),
    save,
    copyPoster,
    copyLink,
    share,
  }
}
