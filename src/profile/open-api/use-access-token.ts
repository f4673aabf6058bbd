import { ref } from 'vue'
import { fetchPatStatus, generatePat, revokePat } from '@/link/programs/access-token'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'

/** The person's access token. A new one is known in full for as long as the page is open, and never again. */
export function useAccessToken() {
  const { answer: status, failure, again: load } = useAnswer(fetchPatStatus)
  const { busy, attempt } = useDeed()
  const newToken = ref('')

  async function generate() {
    const question = '重新生成 Token 将使已配置的旧快捷指令失效，确定继续生成吗？'
    const deed = async () => {
      // On a slow line the page may not have heard yet of the token that would end.
      status.value ??= await fetchPatStatus()
      if (status.value.has_token && !(await showAppConfirm(question, '重新生成令牌', '🗑️'))) return
      newToken.value = (await generatePat()).token
    }
    await attempt('生成失败', deed, '生成令牌失败')
    // Also where only the answer was lost: then the former one has ended.
    void load()
  }

  async function revoke() {
    const question = '确定吊销当前的个人访问令牌吗？吊销后所有外部快捷指令将无法记账。'
    if (!(await showAppConfirm(question, '吊销令牌', '🗑️'))) return
    const isDone = await attempt('吊销失败', revokePat, '吊销失败')
    void load()
    if (!isDone) return
    newToken.value = ''
    showToast('PAT 令牌已成功吊销')
  }

  return { status, failure, newToken, busy, load, generate, revoke }
}
