import { onScopeDispose, ref } from 'vue'
import { sendSmsCode } from '@/link/login/sign-in'

const REST = 60

export type SmsCode = ReturnType<typeof useSmsCode>

/** Codes by SMS, at most one a minute whichever screen asks. */
export function useSmsCode() {
  const sending = ref(false)
  const secondsLeft = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined
  onScopeDispose(() => clearInterval(timer))

  /** Has a code sent. A server under test tells the code at once. */
  async function send(phone: string): Promise<string> {
    sending.value = true
    try {
      const reply = await sendSmsCode(phone)
      startRest()
      return reply?.debug_code ?? ''
    } finally {
      sending.value = false
    }
  }

  function startRest() {
    clearInterval(timer)
    secondsLeft.value = REST
    timer = setInterval(() => {
      secondsLeft.value--
      if (secondsLeft.value === 0) clearInterval(timer)
    }, 1000)
  }

  return { sending, secondsLeft, send, isResting: () => sending.value || secondsLeft.value > 0 }
}
