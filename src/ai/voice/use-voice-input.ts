/*
 * Lets the person speak instead of type, by the browser's recogniser or, on phones, by the
 * microphone of the keyboard. `toggleVoiceInput` stops what is listening or picks one of the two
 * ways. `recogniser` names the only one whose events count; clearing it silences all that come
 * later. Disposing of the scope ends the listening and its timers.
 */
import { nextTick, onScopeDispose, ref } from 'vue'
import { androidBridge, askShell } from '@/platform/bridges'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { playFeedback } from '@/ui/feedback'
import { findSpeechRecogniser, settledWords, type SpeechRecogniser } from './speech'

const LONGEST_SILENCE = 10_000
const HINT_STAYS = 6_000

/** On phones the keyboard listens better than the browser. */
const hasKeyboardMic = () =>
  Boolean(androidBridge()) || /android|iphone|ipad|ipod|mobile/i.test(navigator.userAgent)

const tell = (message: string, title: string) => void showAppAlert(message, title, '🎙️')

/** Speaking instead of typing: `hear` gets the words, and `focusInput` opens the phone's keyboard. */
export function useVoiceInput(hear: (words: string) => void, focusInput: () => void) {
  const listening = ref(false)
  const showsHint = ref(false)
  let recogniser: SpeechRecogniser | undefined
  let limit: ReturnType<typeof setTimeout> | undefined
  let hint: ReturnType<typeof setTimeout> | undefined

  function toggleVoiceInput() {
    if (listening.value) stopSpeechInput()
    else if (hasKeyboardMic()) void showKeyboardMicHint()
    else startBrowserSpeech()
  }

  async function showKeyboardMicHint() {
    stopSpeechInput()
    playFeedback('tap')
    // Lets pending changes reach the page before the input is focused.
    await nextTick()
    focusInput()
    showsHint.value = true
    // Without this an older timer would cut a renewed hint short: shown at 0 and again at 4
    // seconds, it would vanish at 6 instead of 10.
    clearTimeout(hint)
    hint = setTimeout(hideHint, HINT_STAYS)
  }

  function hideHint() {
    showsHint.value = false
  }

  function startBrowserSpeech() {
    const Recogniser = findSpeechRecogniser()
    if (!Recogniser) {
      const advice = '当前浏览器环境暂未开放原生 Web Speech 语音接口，请直接在输入框中输入。'
      return tell(advice, '语音输入提示')
    }
    try {
      recogniser = new Recogniser()
      Object.assign(recogniser, { lang: 'zh-CN', continuous: false, interimResults: true })
      // Follows before starting, so that no early event is missed. `recogniser` must be set by
      // then, as the handlers compare against it.
      follow(recogniser)
      recogniser.start()
    } catch (error) {
      console.error('Failed to start speech recognition:', error)
      forgetRecogniser()
      tell('启动麦克风录音失败，请确认是否已在系统设置中授予麦克风权限。', '提示')
    }
  }

  /** One that was stopped may still have something to say: nobody hears it. */
  function follow(own: SpeechRecogniser) {
    const on = <Event>(name: string, handle: (event: Event) => void) =>
      own.addEventListener(name, (event) => own === recogniser && handle(event as Event))

    on('start', () => {
      listening.value = true
      // Runs from the start to the first result only. It is not set again afterwards.
      limit = setTimeout(stopSpeechInput, LONGEST_SILENCE)
    })
    on('result', (event: SpeechRecognitionEvent) => {
      // Even words that are not settled show that somebody is speaking.
      clearTimeout(limit)
      const words = settledWords(event)
      // Unsettled results give an empty string, which is not passed on.
      if (words) hear(words)
    })
    on('error', ({ error }: SpeechRecognitionErrorEvent) => {
      console.warn('Speech recognition error:', error)
      // Forgotten before the person is told, so an 'end' following the error finds nobody
      // listening.
      forgetRecogniser()
      explain(error)
    })
    on('end', forgetRecogniser)
  }

  function forgetRecogniser() {
    clearTimeout(limit)
    listening.value = false
    recogniser = undefined
  }

  function stopSpeechInput() {
    // Kept aside because forgetting clears it. Forgetting comes before `stop()`, so a last result
    // set off by stopping is not written down.
    const former = recogniser
    forgetRecogniser()
    askShell(() => androidBridge()?.cancelNativeSpeechInput?.())
    askShell(() => former?.stop())
  }

  onScopeDispose(() => {
    clearTimeout(hint)
    stopSpeechInput()
  })

  return { listening, showsHint, hideHint, toggleVoiceInput, stopSpeechInput }
}

function explain(error: string) {
  // Silence is no fault worth a dialog; the listening simply ends.
  if (error === 'no-speech') return
  if (error === 'not-allowed') {
    const advice = '麦克风录音权限被拒绝或未授予。若在App中使用，请前往系统设置中允许「麦克风」权限。'
    return tell(advice, '麦克风权限提示')
  }
  tell(`语音识别未能识别 (${error})，请检查网络或麦克风后重试。`, '语音提示')
}
