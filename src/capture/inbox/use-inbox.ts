import { computed, ref } from 'vue'
import { androidBridge, askShell } from '@/platform/bridges'
import { announce } from '@/platform/events'
import { captureIdentity } from '@/storage/identity'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { secondTapIsOver } from '@/ui/second-tap'
import { useDeed } from '@/ui/use-deed'
import {
  clearAllAutomationInbox,
  confirmAutomationEvent,
  dismissAutomationEvent,
  setAutomationState,
} from '../automation-inbox'
import { moneyOf } from '../describe-payment'
import { loadAutoTrackingSettings } from '../settings/capture-settings'
import type { AutomationCapture, CaptureEvent } from '../types'
import { isWantedEvent } from '../wanted-payments'
import { useInboxLists, type Choice } from './use-inbox-lists'

export type Inbox = ReturnType<typeof useInbox>

/** What waits in the inbox, and what a person can do about it. */
export function useInbox() {
  const lists = useInboxLists()
  const { captures, pending, ignored, unassigned, choices, reload, refresh } = lists
  const { busy, attempt } = useDeed()

  const tab = ref<'pending' | 'ignored'>('pending')
  const waiting = computed(() => pending.value.length + unassigned.value.length)

  /** Tells whether it was done. The lists show what came of it in any case. */
  const change = (work: () => Promise<unknown>, title = '请核对', otherwise?: string) =>
    attempt(title, () => work().finally(refresh), otherwise)

  /** The next payment comes to lie where this one was, and a second tap is not meant for it. */
  const settle = ({ state }: AutomationCapture, work: () => Promise<unknown>, otherwise?: string) =>
    change(
      async () => {
        const hasNext = captures.value.filter((capture) => capture.state === state).length > 1
        await work()
        if (hasNext) await secondTapIsOver()
      },
      '请核对',
      otherwise,
    )

  /** From then on the payment waits for the person, whatever else becomes known about it. */
  async function choose(capture: AutomationCapture, choice: Partial<Choice>) {
    if (busy.value) return
    Object.assign(choices.get(capture.key)!, choice)
    const failed = '本机未能保存本次选择，请重试后再确认入账。'
    await change(() => setAutomationState(capture, 'PENDING'), '选择未保存', failed)
  }

  function confirm(capture: AutomationCapture) {
    const { categoryId, accountId } = choices.get(capture.key)!
    const work = () => confirmAutomationEvent(capture, categoryId, accountId)
    return settle(capture, work, '未保存，待办仍保留')
  }

  async function ignore(capture: AutomationCapture) {
    const question = '只忽略这条动账待办，不删除任何已入账账目；可随时在“已忽略”中恢复。'
    if (!(await showAppConfirm(question, '忽略此条'))) return
    await change(() => setAutomationState(capture, 'IGNORED'))
  }

  const restore = (capture: AutomationCapture) =>
    settle(capture, () => setAutomationState(capture, 'PENDING'))

  async function remove(capture: AutomationCapture) {
    const question = `确定永久删除【${capture.merchant}】${moneyOf(capture)} 这条动账记录吗？删除后将不再显示。`
    if (!(await showAppConfirm(question, '删除记录', '🗑️'))) return
    await change(() => dismissAutomationEvent(capture))
  }

  async function claim(event: CaptureEvent) {
    const { source_package = '', source_event_id = '' } = event
    if (!isWantedEvent(event, loadAutoTrackingSettings()))
      return showAppAlert('相关采集开关处于关闭状态，请先打开，再认领这条动账。', '尚未认领', '⚠️')
    if (!(await showAppConfirm('请确认这条动账属于当前账号和当前账本。', '认领待办'))) return
    const { userId, bookId } = captureIdentity()
    askShell(() => androidBridge()?.claimCapturedEvent?.(source_package, source_event_id, userId, bookId))
    announce('automation:replay')
    await reload()
  }

  async function clearAll() {
    const nobodys = unassigned.value
    const count = captures.value.length + nobodys.length
    const question = `确定一键清空全部 ${count} 笔动账待办与历史忽略记录吗？\n\n已成功入账的流水不受任何影响。`
    if (!count || !(await showAppConfirm(question, '一键清空待办', '🗑️'))) return
    const work = async () => {
      await clearAllAutomationInbox('all')
      nobodys.forEach(drop)
    }
    const isDone = await change(work, '提示', '清空失败，请重试')
    if (isDone) showToast('已清空所有动账待办记录')
  }

  async function clearIgnored() {
    const question = `确定清空全部 ${ignored.value.length} 笔已忽略记录吗？`
    if (!(await showAppConfirm(question, '清空已忽略', '🗑️'))) return
    const isDone = await change(() => clearAllAutomationInbox('ignored'), '提示', '清空失败')
    if (isDone) showToast('已清空已忽略记录')
  }

  return {
    ...lists,
    tab,
    waiting,
    busy,
    choose,
    confirm,
    ignore,
    restore,
    remove,
    claim,
    clearAll,
    clearIgnored,
  }
}

/** Nobody wants it: the shell need not keep it any longer. */
function drop({ source_package = '', source_event_id = '' }: CaptureEvent) {
  const { userId, bookId } = captureIdentity()
  askShell(() => androidBridge()?.ackOutboxEvent?.(source_event_id))
  askShell(() => androidBridge()?.ackCapturedEvent?.(source_package, source_event_id, userId, bookId))
}
