/*
 * Keeps the reminder list of the settings page and carries out what its buttons ask. Each change
 * builds a new list and goes through `save`, which updates the page, the stored copy and the alarm
 * together. The dialogs come first, and a declined or invalid answer never reaches `save`.
 * Permission, channels and the test notification concern the shell alone and leave the list
 * untouched.
 */
import { ref } from 'vue'
import { androidBridge, askShell } from '@/platform/bridges'
import { showAppAlert, showAppConfirm, showAppPrompt } from '@/ui/dialogs/dialogs'
import { isTime, readReminders, saveReminders, syncReminderAlarm, type ReminderSlot } from './reminders'

export function useReminders() {
  const slots = ref(readReminders())
  const isInShell = Boolean(androidBridge())
  // Without an answer from the shell, as in a browser, notifications count as allowed.
  const mayNotify = ref(askShell(() => androidBridge()?.isNotificationEnabled?.()) ?? true)
  // Sets the alarm from the stored list on opening, without writing the list again.
  syncReminderAlarm(slots.value)

  function save(changed: ReminderSlot[]) {
    slots.value = changed
    saveReminders(changed)
  }

  // Compares the objects themselves, so `slot` must come from `slots`; two reminders at the same
  // time stay apart.
  const replace = (slot: ReminderSlot, change: Partial<ReminderSlot>) =>
    save(slots.value.map((other) => (other === slot ? { ...slot, ...change } : other)))

  const toggle = (slot: ReminderSlot) => replace(slot, { enabled: !slot.enabled })

  async function editReminderTime(slot: ReminderSlot) {
    const time = await askTime(
      '修改提醒时间',
      '请输入每日提醒记账的时间点：',
      slot.time,
      '保存修改',
      '21:30',
      '20:30',
    )
    if (time) replace(slot, { time })
  }

  async function addReminderTime() {
    const time = await askTime(
      '添加提醒时间',
      '新增每日自动记账推送提醒时间点：',
      '21:00',
      '确认添加',
      '21:00',
      '21:00',
    )
    // Added at the end, so it rings only when no earlier slot is switched on with a valid time.
    if (time) save([...slots.value, { time, enabled: true }])
  }

  async function remove(slot: ReminderSlot) {
    const isConfirmed = await showAppConfirm(
      `确认删除 ${slot.time} 的记账提醒吗？`,
      '删除提醒',
      '🗑️',
      '确定',
      '取消',
    )
    if (isConfirmed) save(slots.value.filter((other) => other !== slot))
  }

  return {
    slots,
    isInShell,
    mayNotify,
    toggle,
    editReminderTime,
    addReminderTime,
    remove,
    askPermission,
    openChannels,
    sendTestReminder,
  }
}

/** Gives the time typed, or nothing when the person has thought better of it. */
async function askTime(
  title: string,
  message: string,
  former: string,
  confirm: string,
  example: string,
  rightExample: string,
) {
  const typed = await showAppPrompt(title, message, `HH:mm (如 ${example})`, former, '⏰', confirm, '取消')
  if (!typed) return undefined
  // Returned as typed: `7:05` gets no leading zero.
  if (isTime(typed)) return typed
  void showAppAlert(`时间格式不正确，请输入 24 小时制如 ${rightExample}`, '提示', '⚠️')
  return undefined
}

function askPermission() {
  const bridge = androidBridge()
  // A shell that cannot ask for the permission opens its notification settings instead.
  const ask = bridge?.requestNotificationPermission
    ? 'requestNotificationPermission'
    : 'openNotificationSettings'
  askShell(() => bridge?.[ask]?.())
}

const openChannels = () => askShell(() => androidBridge()?.openNotificationSettings?.())

function sendTestReminder() {
  // Without a bridge the call throws before `return true`, so `isSent` holds only when the call
  // went through.
  const isSent = askShell(() => {
    androidBridge()!.sendTestNotification!()
    return true
  })
  if (isSent) {
    void showAppAlert(
      '测试通知已发出！请下拉查看手机顶部状态栏通知卡片，点击可直达记账界面。',
      '测试成功',
      '🔔',
    )
  } else {
    void showAppAlert('当前处于纯浏览器网页环境，测试通知仅在 Android / 鸿蒙 App 客户端生效。', '提示', 'ℹ️')
  }
}
