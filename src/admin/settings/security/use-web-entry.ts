/*
 * Fetches or renews the private web address, and holds it together with one line of message.
 * `view` and `regenerate` share `request`, which checks the path from the server before it builds
 * a full link from it. Nothing is loaded until one of them is called.
 */
import { computed, ref } from 'vue'
import { codeOf } from '@/base/failure'
import { addressForOthers } from '@/link/people/invitation'
import { isOnlyHere } from '@/link/requests/addresses'
import { NO_ANSWER } from '@/link/requests/api-errors'
import { ask } from '@/link/requests/ask'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { writeClipboard } from '@/ui/copy-text'
import { useDeed } from '@/ui/use-deed'

/**
 * Anchored at both ends, so a path that begins with another host does not match.
 */
const PATH = /^\/ledger\/[\w-]{24,86}\/$/

/** The private address of the ledger. It is shown only to whoever asks for it. */
export function useWebEntry() {
  const address = ref('')
  const told = ref('')
  const { busy, failure, attempt } = useDeed({ inPlace: true })
  // A failure takes precedence over the last message of success.
  const message = computed(() => failure.value || told.value)

  const request = (method: 'GET' | 'POST', success: string) =>
    attempt('操作失败，请稍后再试', async () => {
      told.value = ''
      // Keeps the private address out of the browser's HTTP cache.
      const way = { cache: 'no-store' } as const
      const answer = ask(`${method} /api/admin/system/web-entry`, {}, '暂时无法读取 Web 入口', way)
      const { path } = await answer.catch((error) => {
        // The address that is shown may have ended all the same.
        if (codeOf(error) === NO_ANSWER) address.value = ''
        throw error
      })
      const isEntry = PATH.test(path)
      // The path begins with a slash, so it replaces any path of the base and keeps only its
      // origin.
      address.value = isEntry ? new URL(path, await addressForOthers(location.origin)).href : ''
      told.value = isEntry ? success : '尚未设置 Web 入口。'
    })

  const view = () => request('GET', '')

  async function regenerate() {
    const question = '生成后，现有 Web 用户需使用新链接重新登录。'
    if (!(await showAppConfirm(question, '更换 Web 入口', '🔒', '生成新入口', '取消'))) return
    await request('POST', '新入口已生效。请保存新链接，重新登录。')
  }

  async function copy() {
    const isCopied = await writeClipboard(address.value)
    told.value = isCopied ? '已复制入口链接。' : '请打开入口后，从地址栏复制链接。'
  }

  return {
    address,
    isOnlyHere: computed(() => address.value !== '' && isOnlyHere(address.value)),
    message,
    busy,
    view,
    regenerate,
    copy,
  }
}
