import { createApp, defineAsyncComponent } from 'vue'
import { markEditedAutomationCapture } from '@/capture/mark-edited'
import { nextTurn } from '@/base/slices'
import { migrateStoredToken, takeUpLogin } from '@/link/login/credentials'
import { installLink } from '@/link/install'
import { installAppLock } from '@/platform/app-lock'
import { registerPageWorker } from '@/platform/page-worker'
import { IS_ADMIN_CONSOLE, IS_SKIN_PREVIEW } from '@/platform/run-mode'
import ApplicationRoot from '@/shell/ApplicationRoot.vue'
import { installLeftBookNotice } from '@/shell/left-book-notice'
import { lockPortrait, replaceBrowserAlert } from '@/shell/page'
import { installSkin } from '@/shell/skin/use-skin'
import { speakOfError } from '@/shell/uncaught-errors'
import { installReceiptNotices } from '@/record/receipts/receipt-notices'
import { onTransactionEdited } from '@/storage/changes/mutate'
import { installRepository } from '@/storage/install'
import { installGlobalFeedback } from '@/ui/feedback'
import '@/ui/style.css'

const AdminConsoleRoot = defineAsyncComponent(() => import('@/admin/AdminConsoleRoot.vue'))
const SkinPreviewDocument = defineAsyncComponent(() => import('@/preview/SkinPreviewDocument.vue'))

/** The page begins with its login. One that is slow to come is announced when it is there. */
const LONGEST_WAIT = 500

// The preview of a skin has no login, no ledger and no server: nothing is installed there.
if (IS_SKIN_PREVIEW) createApp(SkinPreviewDocument).mount('#preview-root')
// An old phone is busy long enough with reading this file: what follows is a task of its own.
else void nextTurn().then(start)

function start() {
  installRepository()
  onTransactionEdited(markEditedAutomationCapture)
  installLink()
  installAppLock()
  if (!IS_ADMIN_CONSOLE) installSkin()
  installReceiptNotices()
  installLeftBookNotice()
  replaceBrowserAlert()
  installGlobalFeedback()
  lockPortrait()

  void migrateStoredToken()

  const application = createApp(IS_ADMIN_CONSOLE ? AdminConsoleRoot : ApplicationRoot)
  application.config.errorHandler = speakOfError

  const patience = new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT))
  // The first screen is built in a task of its own: each stays short, on slow phones too.
  void Promise.race([takeUpLogin(), patience])
    .then(nextTurn)
    .then(() => application.mount('#app'))
    .then(nextTurn)
    .then(registerPageWorker)
}
