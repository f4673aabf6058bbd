/*
 * Two actions on an account row, each behind a question and each sending one POST. The status
 * change runs as a plain deed and then calls `reload`. The password reset runs as an unlocked
 * deed, so a locked operator is asked to unlock instead, and the list is not read again.
 */
import { ask } from '@/link/requests/ask'
import type { AdminUserRow } from '@/protocol/console/people'
import { showAppAlert, showAppConfirm, showAppPrompt } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'
import { useUnlockedDeed } from '../privacy/use-unlocked-deed'
import { SHORTEST_PASSWORD } from './account-gaps'

/** What a button in a row does with an account, where a question is enough. */
export function useAccountDeeds(reload: () => void) {
  const { attempt } = useDeed()
  const { attempt: attemptUnlocked } = useUnlockedDeed()

  async function handleToggleUserStatus({ id, username, status }: AdminUserRow) {
    // Status 1 turns into 0, and anything else into 1.
    const next = status === 1 ? 0 : 1
    const verb = next ? '解封' : '封禁'
    if (!(await showAppConfirm(`确定要${verb}【${username}】吗？`, '修改状态', '⚠️'))) return
    const change = async () => {
      await ask('POST /api/admin/users/:user/status', { user: id, body: { status: next } }, '更新状态失败')
      void showAppAlert(`已${verb}该账号`, '成功', '✅')
    }
    await attempt('操作失败', change, undefined, id)
    // The outcome of `attempt` is not looked at, so a refused change brings fresh rows, too.
    reload()
  }

  async function handleResetUserPwd({ id, username }: AdminUserRow) {
    const new_password = await showAppPrompt(
      '重置用户密码',
      `请为用户【${username}】手动输入新登录密码（至少 8 位）：`,
      '请输入新密码（至少 8 位）...',
      '',
      '🔑',
      '确认重置',
    )
    // Null ends it without a word, while an empty entry goes on to the length check.
    if (new_password === null) return
    if (new_password.length < SHORTEST_PASSWORD) {
      return showAppAlert('新密码长度不能少于 8 位，请重新输入', '密码格式错误', '⚠️')
    }
    const reset = async () => {
      const sent = { user: id, body: { new_password } }
      await ask('POST /api/admin/users/:user/reset-password', sent, '重置密码失败')
      void showAppAlert(`用户【${username}】的密码已成功重置！`, '重置成功', '✅')
    }
    await attemptUnlocked('操作失败', reset, undefined, id)
  }

  return { handleToggleUserStatus, handleResetUserPwd }
}
