import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { getEntryMetadata } from '@/link/metadata/entry-metadata'
import { coalesceRuns } from '@/link/sync/sync-timing'
import { androidBridge, askShell } from '@/platform/bridges'
import { createDisposables } from '@/platform/disposables'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { live } from '@/storage/live'
import { localAutomationEvents } from '../automation-inbox'
import { chooseEntry } from '../choose-entry'
import { readNativeOutbox } from '../native-outbox'
import { reconcileAutomationTransactionRows, reconcileDaysOf } from '../relations'
import type { AutomationCapture, CaptureEvent } from '../types'

const CHANGES = [
  'entry:metadata-updated',
  'automation:inbox-changed',
  'sync:outbox_changed',
  'sync:delta_applied',
  'sync:book_changed',
  'auth:login',
  'auth:logout',
]

/** What a payment is to be filed under. Empty texts stand for what is still to be chosen. */
export interface Choice {
  categoryId: string
  accountId: string
}

/** The payments of the active book that wait for a person, and those that the shell has seen for nobody. */
export function useInboxLists() {
  const found = shallowRef<{ bookId: string; captures: AutomationCapture[] }>()
  /** The newest reading has failed: what is shown may be out of date. */
  const failed = ref(false)
  const unassigned = shallowRef<CaptureEvent[]>([])
  const warning = ref('')
  /** For each payment. A proposal stays as it was first made. */
  const choices = reactive(new Map<string, Choice>())

  const isRead = live(() => found.value?.bookId === getActiveBookId())
  const captures = computed(() => (isRead.value ? found.value!.captures : []))
  const pending = computed(() => captures.value.filter(({ state }) => state === 'PENDING'))
  const ignored = computed(() => captures.value.filter(({ state }) => state === 'IGNORED'))

  function askPhone() {
    unassigned.value = readNativeOutbox().filter((event) => !event.capture_user_id || !event.capture_book_id)
    warning.value = askShell(() => androidBridge()?.getCaptureWarning?.()) || ''
  }

  const reload = coalesceRuns(async () => {
    askPhone()
    const identity = captureIdentity()
    try {
      const listed = identity.bookId ? await localAutomationEvents() : []
      if (!isIdentityCurrent(identity)) return
      const unseen = listed.filter(({ key }) => !choices.has(key))
      // All at once: where nothing answers, each of them may wait for the lists in vain.
      await Promise.all(unseen.map(async (capture) => choices.set(capture.key, await propose(capture))))
      if (!isIdentityCurrent(identity)) return
      listed.sort((a, b) => b.occurred_at_epoch_ms - a.occurred_at_epoch_ms)
      found.value = { bookId: identity.bookId, captures: listed }
      failed.value = false
    } catch (error) {
      console.warn('本机动账待办读取失败', error)
      if (isIdentityCurrent(identity)) failed.value = true
    }
  })

  /** Looks again whether what may be a duplicate is one, as long as no person has looked at it. */
  const recheck = coalesceRuns(() => {
    const doubtful = pending.value.filter(
      ({ review_reason, user_review_required, linkage_review_required }) =>
        review_reason === 'possible_duplicate' && !user_review_required && !linkage_review_required,
    )
    return reconcileDaysOf(doubtful)
  })

  /** The lists are ready before every doubt is: in a long inbox that takes its time. */
  async function refresh() {
    await reload()
    recheck().catch(() => {})
  }

  const { on, dispose } = createDisposables()
  onScopeDispose(dispose)
  for (const change of CHANGES) on(window, change, (event) => followRecords(event).then(reload))
  // A payment of this book is most often booked before anybody could look at it: only those of nobody are news.
  on(window, 'automation:candidate', askPhone)
  on(document, 'visibilitychange', reload)
  void reload()

  return {
    isRead,
    metadata: live(getEntryMetadata),
    failed,
    captures,
    pending,
    ignored,
    unassigned,
    warning,
    choices,
    reload,
    refresh,
  }
}

async function propose(capture: AutomationCapture): Promise<Choice> {
  const { category, account } = await chooseEntry(capture, { auto_account: true })
  return { categoryId: category?.id ?? '', accountId: account?.id ?? '' }
}

/** A changed record may no longer be the payment that it was taken for. */
async function followRecords({ detail }: CustomEvent) {
  if (!detail?.row_keys?.length) return
  await reconcileAutomationTransactionRows(detail.row_keys).catch(() => {})
}
