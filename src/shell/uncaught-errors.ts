import type { App } from 'vue'
import { sentenceOf } from '@/base/failure'
import { showAppAlert } from '@/ui/dialogs/dialogs'

/** How Vue calls the handlers of events, in words while developing and by number in the built page. */
const OF_A_PRESS = /event handler$|#runtime-[56]$/

/**
 * An error that nobody caught. Whoever pressed something reads that it failed. Drawing fails again and again, and nobody
 * has asked for it: that goes to the log.
 */
export const speakOfError: App['config']['errorHandler'] = (error, _component, where) => {
  if (OF_A_PRESS.test(where)) void showAppAlert(sentenceOf(error), '操作失败', '❌')
  else console.error(error)
}
