/*
 * Turns the stored address of a package into a link for other devices and copies it. Until
 * `addressForOthers` has answered, links begin with the origin of this page; they follow the
 * answer once it is there.
 */
import { computed } from 'vue'
import { addressForOthers } from '@/link/people/invitation'
import { isOnlyHere } from '@/link/requests/addresses'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { copyText } from '@/ui/copy-text'
import { useAnswer } from '@/ui/use-answer'
import { packageAddress } from './release-list'

/** The addresses by which other devices get a package. */
export function usePackageLinks() {
  const { answer } = useAnswer(() => addressForOthers(location.origin))
  const origin = computed(() => answer.value ?? location.origin)
  const linkTo = (url: string) => packageAddress(url, origin.value)

  async function copyVersionUrl(url: string) {
    const link = linkTo(url)
    // Also met by an address that is not of the web; nothing is copied then.
    if (!link) return showAppAlert('该版本暂未配置下载直链', '提示', '⚠️')
    await copyText(
      link,
      isOnlyHere(link) ? '已复制。这个链接只有这台设备能打开' : '下载直链已成功复制到剪贴板！',
    )
  }

  return { origin, linkTo, copyVersionUrl }
}
