/*
 * Runs the list of messages: filters become a question, the question becomes a guarded request,
 * and the last answer is what the page shows. Cancelling, resending and deleting go through `act`,
 * which asks the operator, does the deed and then reads the list anew.
 */
import { computed, reactive } from 'vue'
import { ask } from '@/link/requests/ask'
import type {
  MessageCategory,
  MessageStatus,
  MessageTarget,
  PushNotificationTask,
} from '@/protocol/console/messages'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'
import { kept } from '../kept'
import { useGuarded } from '../privacy/use-guarded'
import { useLasting } from '../privacy/use-lasting'
import { useSearch } from '../table/use-search'

const ROOT = '/api/admin/push-notifications'

const PAGE_SIZE = 15

const EVERYTHING = {
  search: '',
  status: '' as MessageStatus | '',
  category: '' as MessageCategory | '',
  target: '' as MessageTarget | '',
}

/**
 * A copy, so that `EVERYTHING` stays empty and can serve for the reset.
 */
const useFilters = kept(() => reactive({ ...EVERYTHING }))

/** The messages that were sent or wait for their time. What is typed counts once it is searched for. */
export function useMessages() {
  const filters = useFilters()
  const { attempt, isBusyWith } = useDeed()
  // An empty filter becomes undefined and drops out of the query, which leaves page and size when
  // nothing is chosen.
  const { question, search, turnTo } = useSearch(() => ({
    size: PAGE_SIZE,
    search: filters.search.trim() || undefined,
    status: filters.status || undefined,
    category: filters.category || undefined,
    target_type: filters.target || undefined,
  }))

  function resetFilters() {
    // Writes into the same reactive object, so the fields bound to it follow. The search
    // afterwards makes the emptied filters count.
    Object.assign(filters, EVERYTHING)
    search()
  }

  const { answer, busy, failure, again } = useGuarded((signal) =>
    ask(`GET ${ROOT}`, { query: question.value }, '获取推送消息列表失败', { signal }),
  )
  // Keeps the previous page on show when a later question fails.
  const last = useLasting(answer)

  /** Each deed asks first. */
  async function act(
    { id }: PushNotificationTask,
    confirmation: [message: string, title: string, icon: string],
    deed: () => Promise<unknown>,
  ) {
    // A refusal here ends it: nothing is sent and nothing is read again.
    if (!(await showAppConfirm(...confirmation))) return
    await attempt('错误', deed, undefined, id)
    // Asks the same question again. If the deleted message was the last of its page, the server's
    // answer tells which page there is now.
    void again()
  }

  const handleCancelPush = (task: PushNotificationTask) =>
    act(task, [`确定要取消待发送任务「${task.title}」吗？`, '取消任务', '⚠️'], async () => {
      await ask(`POST ${ROOT}/:id/cancel`, { id: task.id }, '取消推送任务失败')
      void showAppAlert('任务已成功取消', '提示', '✅')
    })

  const handleResendPush = (task: PushNotificationTask) =>
    act(task, [`确定要以当前内容重新发送一条「${task.title}」吗？`, '重新发送', '📢'], async () => {
      const sent = { id: task.id, once: true } as const
      const { message } = await ask(`POST ${ROOT}/:id/resend`, sent, '重新发送推送任务失败')
      // The new copy is a message of its own, so the list is searched anew and not just read where
      // it stands.
      search()
      void showAppAlert(message, '成功', '✅')
    })

  const handleDeletePush = (task: PushNotificationTask) =>
    act(task, [`确定要永久删除推送记录「${task.title}」吗？`, '删除记录', '🗑️'], async () => {
      await ask(`DELETE ${ROOT}/:id`, { id: task.id }, '删除推送记录失败')
      void showAppAlert('记录已成功删除', '提示', '✅')
    })

  return {
    filters,
    isFiltered: computed(() => Object.values(filters).some(Boolean)),
    pushPage: last,
    busy,
    failure,
    again,
    isBusyWith,
    loadPushNotifications: search,
    turnTo,
    resetFilters,
    handleCancelPush,
    handleResendPush,
    handleDeletePush,
  }
}
