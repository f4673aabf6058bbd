import { reactive, ref } from 'vue'
import { Failure } from '@/base/failure'
import { isAppLockConfigured } from '@/platform/app-lock'
import { disableAppLock, generateLockRecoveryCode, setAppLockPin } from '@/platform/app-lock/unlock'
import { useDeed } from '@/ui/use-deed'

/** The lock as its owner sets, changes and removes it. */
export function useLockSettings() {
  const { busy, failure, attempt } = useDeed({ inPlace: true })
  const configured = ref(isAppLockConfigured())
  const success = ref('')
  const current = ref('')
  const form = reactive(emptyForm())

  function newCode() {
    form.code = generateLockRecoveryCode()
    form.codeKept = false
  }

  async function save() {
    const isSaved = await change(async () => {
      const isConfirmed = form.codeKept && form.pin === form.repeated
      if (!isConfirmed) throw new Failure('请核对两次 PIN 并保存恢复码')
      await setAppLockPin(form.pin, current.value, form.code)
    }, '本机锁已保存，原账目未改变。')
    if (isSaved) Object.assign(form, emptyForm())
  }

  const remove = () => change(() => disableAppLock(current.value), '本机锁已关闭，账目与待同步操作仍保留。')

  async function change(work: () => Promise<void>, done: string) {
    success.value = ''
    const isChanged = await attempt('设置失败，原锁保持', work)
    current.value = ''
    if (!isChanged) return false
    success.value = done
    configured.value = isAppLockConfigured()
    return true
  }

  return { busy, failure, success, configured, current, form, newCode, save, remove }
}

const emptyForm = () => ({ pin: '', repeated: '', code: '', codeKept: false })
