import { onScopeDispose, ref } from 'vue'
import { sendSmsCode } from '@/link/login/sign-in'
import { useDeed } from '@/ui/use-deed'

const REST = 60

export type SmsCode = ReturnType<typeof useSmsCode>

/** Codes by SMS, at most one a minute whichever screen asks. */
export function useSmsCode() {
  const { busy, attempt } = useDeed()
  const secondsLeft = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined
  onScopeDispose(() => clearInterval(timer))

  /** Has a code sent. A server under test tells it at once. `title` heads the notice of a failure. */
  const send = (phone: string, sent: (toldCode: string) => void, title: string) =>
    attempt(title, async () => {
      const reply = await sendSmsCode(phone)
      startRest()
      sent(reply?.debug_code ?? '')
    })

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
