import { onScopeDispose, ref } from 'vue'
import { sendSmsCode } from '@/link/login/sign-in'
import { useRequest } from '@/ui/use-request'
import { tell } from './use-login-sheet'

const REST = 60

export type SmsCode = ReturnType<typeof useSmsCode>

/** Codes by SMS, at most one a minute whichever screen asks. */
export function useSmsCode() {
  const { busy, failure, act } = useRequest()
  const secondsLeft = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined
  onScopeDispose(() => clearInterval(timer))

  /** Has a code sent. A server under test tells it at once. `title` heads the notice of a failure. */
  async function send(phone: string, sent: (toldCode: string) => void, title: string) {
    await act(async () => {
      const reply = await sendSmsCode(phone)
      startRest()
      sent(reply?.debug_code ?? '')
    })
    if (failure.value) tell(failure.value, title, '❌')
  }

  function startRest() {
    clearInterval(timer)
    secondsLeft.value = REST
    timer = setInterval(() => {
      secondsLeft.value--
      if (secondsLeft.value === 0) clearInterval(timer)
    }, 1000)
  }

  return { secondsLeft, send, isResting: () => busy.value || secondsLeft.value > 0 }
}
