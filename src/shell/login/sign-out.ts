import { logout } from '@/link/login/change-login'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { selectTab } from '../navigation'
import { forgetAccount } from './last-account'

/** The ledger stays on the device, with everything that the server has not seen yet. */
export async function signOut() {
  if (!(await showAppConfirm('确认退出当前的登录状态吗？', '退出登录', '🚪', '退出', '取消'))) return
  logout()
  forgetAccount()
  selectTab('detail')
}
