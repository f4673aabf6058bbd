import { amountOfTemplate } from '@/link/widgets/widget-snapshot'
import { dispatchPendingAppEvent, subscribeAppEvents, type AppEventHandlers } from '@/platform/app-events'
import { notifyNativeAppReady } from '@/platform/bridges'
import type { Disposables } from '@/platform/disposables'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { closeAllLayers, open, selectTab, show } from '../navigation'
import { beginRecord } from '../record-entry'
import { openActionUrl } from './action-urls'
import { followConsoleLink } from './console-link'
import { beginsRecord, openScreen } from './linked-screens'
import { quickRecordFromTemplate } from './quick-record'

const handlers: AppEventHandlers = {
  'app:open_budget': () => openScreen('budget'),
  'app:open_keypad': ({ detail }) => beginOnClearPage(detail),
  'app:quick_punch': () => openScreen('points'),
  'app:quick_template': ({ detail }) => {
    beginOnClearPage({ type: 'EXPENSE', amount: amountOfTemplate(detail) })
    const message = `已激活常用模板「${detail.name || '常用模板'}」，请核对金额入账。`
    void showAppAlert(message, '模板快速入账', '☕')
  },
  'app:switch_tab': ({ detail }) => {
    closeAllLayers()
    selectTab(detail)
  },
  'app:action_url': ({ detail }) => openActionUrl(detail),
  'app:show_welcome_intro': () => show('welcomeIntro'),
}

/** Does what the shell asks from now on, what it asked while the page was not ready, and what the address asked. */
export function followLinks({ add, on }: Disposables, asked: URLSearchParams) {
  // Whoever was quick has begun a record by now, and goes on with it. The link may still tell of which type it is.
  const isRecording = open.keypad
  followConsoleLink(asked)
  on(window, 'hashchange', () => followConsoleLink())
  add(subscribeAppEvents(handlers))
  notifyNativeAppReady()
  dispatchPendingAppEvent()
  for (const parameter of ['view', 'modal', 'action']) {
    const name = asked.get(parameter)
    if (!isRecording || beginsRecord(name)) openScreen(name, asked)
  }
  if (asked.get('action') === 'template_record') void quickRecordFromTemplate(asked.get('template_id'))
}

function beginOnClearPage(start: Parameters<typeof beginRecord>[0]) {
  closeAllLayers()
  beginRecord(start)
}
