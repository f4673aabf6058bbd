import { reactive, watch, type FunctionalComponent } from 'vue'
import { friendlyErrorText } from '@/base/failure'
import { listen } from '@/platform/events'

/** `true` or the typed text confirms, `false` or `null` cancels. */
type Answer = boolean | string | null

export interface GlobalDialogState {
  visible: boolean
  type: 'alert' | 'confirm' | 'prompt'
  title: string
  message: string
  /** An emoji, or a picture of what it is about. */
  icon: string | FunctionalComponent
  confirmText: string
  cancelText: string
  placeholder: string
  defaultValue: string
  inputValue: string
  /** Hides the dialog and settles the call that opened it. */
  resolve: ((answer: Answer) => void) | null
}

export const globalDialog = reactive<GlobalDialogState>({
  visible: false,
  type: 'alert',
  title: '系统提示',
  message: '',
  icon: '✨',
  confirmText: '我知道了',
  cancelText: '取消',
  placeholder: '',
  defaultValue: '',
  inputValue: '',
  resolve: null,
})

export async function showAppAlert(
  message: string,
  title = '系统提示',
  icon = '✨',
  confirmText = '我知道了',
): Promise<void> {
  await open({ type: 'alert', title, message: friendlyErrorText(message), icon, confirmText })
}

/** Before something is destroyed the question names it and has the icon 🗑️, which makes its button red. */
export async function showAppConfirm(
  message: string,
  title = '请确认操作',
  icon: GlobalDialogState['icon'] = '⚠️',
  confirmText = '确定',
  cancelText = '取消',
): Promise<boolean> {
  return (await ask({ type: 'confirm', title, message, icon, confirmText, cancelText })) === true
}

/** Gives the typed text without spaces at its ends, or null when the person cancels. */
export async function showAppPrompt(
  title: string,
  message = '',
  placeholder = '',
  defaultValue = '',
  icon = '🏷️',
  confirmText = '确定',
  cancelText = '取消',
): Promise<string | null> {
  const inputValue = defaultValue
  const texts = { title, message, placeholder, defaultValue, inputValue, icon, confirmText, cancelText }
  const answer = await ask({ type: 'prompt', ...texts })
  return typeof answer === 'string' ? answer : null
}

/** Waits until nobody is reading or answering: what opens now would take the place of their dialog. */
export async function dialogClosed() {
  while (globalDialog.visible) {
    await new Promise((resolve) => watch(() => globalDialog.visible, resolve, { once: true }))
  }
}

export function confirmDialog() {
  if (globalDialog.type !== 'prompt') return globalDialog.resolve?.(true)
  const typed = globalDialog.inputValue.trim()
  if (typed) globalDialog.resolve?.(typed)
}

export function cancelDialog() {
  globalDialog.resolve?.(globalDialog.type === 'prompt' ? null : false)
}

/** A question is about the open book: with another book or login it is cancelled. */
async function ask(question: Partial<GlobalDialogState>) {
  const stops = ['sync:book_changed', 'auth:logout'].map((change) => listen(change, cancelDialog))
  const answer = await open(question)
  for (const stop of stops) stop()
  return answer
}

/** There is one dialog at a time; whoever still waits for the older one is told that it was cancelled. */
function open(content: Partial<GlobalDialogState>) {
  cancelDialog()
  return new Promise<Answer>((settle) => {
    const resolve = (answer: Answer) => {
      globalDialog.visible = false
      globalDialog.resolve = null
      settle(answer)
    }
    Object.assign(globalDialog, content, { visible: true, resolve })
  })
}
