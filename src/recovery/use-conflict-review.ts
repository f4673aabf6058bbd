import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { formatChinaTime } from '@/ledger/calendar'
import { Failure } from '@/base/failure'
import { isDeletedRow } from '@/ledger/records'
import { fetchRecoverySnapshot } from '@/link/sync/recovery-requests'
import { fetchMutationStatus } from '@/link/sync/sync-requests'
import { syncNow } from '@/link/sync/sync-engine'
import { useSyncStatus } from '@/link/sync/sync-status'
import type { ConflictGroup } from '@/storage/conflicts/conflict-groups'
import type { ConflictDecision, ConflictPlan } from '@/storage/conflicts/conflict-plans'
import { reconcileStaleDispatch, reopenUnverifiedConflictReviews } from '@/storage/delivery'
import { captureOwner } from '@/storage/identity'
import { live } from '@/storage/live'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { applyConflictPlan, loadConflictGroups, prepareConflictPlan } from '@/storage/settle-conflicts'
import { useDeed, type Current } from '@/ui/use-deed'
import { lastAction, localSide, serverSide } from './conflict-sides'
import { isSameState } from './same-state'
import { useCorrections } from './use-corrections'

const DEEDS = { CREATE: '添加', UPDATE: '修改', DELETE: '删除' }

type Activity = 'listing' | 'reading' | 'preparing' | 'applying' | 'checking'

export type ConflictReviewState = ReturnType<typeof useConflictReview>

/** The changes of one book that wait for a decision: what each side says, and what a decision would do. */
export function useConflictReview(bookId: string, close: () => void) {
  const { isOnline } = useSyncStatus()
  const groups = shallowRef<ConflictGroup[]>([])
  /** Without it an empty list says nothing. */
  const isListed = ref(false)
  const selectedKey = ref('')
  const snapshot = shallowRef<RecoverySnapshot>()
  const readAt = ref('')
  /** What the server said when the person decided, if it says something else since. */
  const former = shallowRef<RecoverySnapshot>()
  const plan = shallowRef<ConflictPlan>()
  const decision = ref<ConflictDecision>('ADOPT_SERVER')
  const success = ref('')

  const { busy, failure: error, attempt, giveUp } = useDeed({ inPlace: true })
  const latestActivity = ref<Activity>()
  const activity = computed(() => (busy.value ? latestActivity.value : undefined))

  const group = computed(() => groups.value.find(({ key }) => key === selectedKey.value))
  const firstId = computed(() => group.value?.entity_ids[0] ?? '')
  const endsInDeletion = computed(
    () => group.value !== undefined && lastAction(group.value, firstId.value) === 'DELETE',
  )
  const isEntry = computed(() => group.value?.entity_type === 'transaction')
  const server = computed(() => group.value && serverSide(group.value, firstId.value, snapshot.value))
  /** There is nothing that the change could be laid over. */
  const isGone = computed(
    () =>
      snapshot.value !== undefined && !endsInDeletion.value && (!server.value || isDeletedRow(server.value)),
  )
  /** Whoever changes their mind need not wait. */
  const canPrepare = computed(
    () => Boolean(snapshot.value) && isOnline.value && (!activity.value || activity.value === 'preparing'),
  )
  const canAdopt = computed(() => canPrepare.value && group.value?.can_resolve === true)
  const canResubmit = computed(() => {
    const right = endsInDeletion.value ? 'delete' : 'edit'
    return canAdopt.value && isEntry.value && !isGone.value && snapshot.value?.capabilities[right] === true
  })
  /** Why the version of this device can't be chosen. */
  const onlyServer = computed(() => {
    if (!group.value) return ''
    if (group.value.entity_type === 'account_adjust') return '请采用云端后在账户页面重新明确调账'
    if (!isEntry.value) return `请先采用云端，再重新${DEEDS[lastAction(group.value, firstId.value)]}`
    if (isGone.value) return '云端没有这笔账，请先采用云端，再重新记一笔'
    return canAdopt.value && !canResubmit.value ? '您在这个账本里没有这项权限，只能采用云端' : ''
  })

  const { corrections, correctedFields, correct, forgetCorrections } = useCorrections(
    () => group.value && localSide(group.value, firstId.value, server.value),
  )

  // A decision that is being written is waited for.
  const isApplying = computed(() => activity.value === 'applying')
  // What changes something is told of also to those who have left.
  onScopeDispose(() => isApplying.value || activity.value === 'checking' || giveUp())

  async function request(name: Activity, work: (current: Current) => Promise<void>) {
    if (isApplying.value) return
    giveUp()
    const known = snapshot.value
    latestActivity.value = name
    success.value = ''
    await attempt('核对未完成', work, '操作未完成，请重新读取当前账本的数据后重试。')
    if (!error.value) return
    plan.value = undefined
    // A decision that can't be made says nothing against what was read, nor does a failure against newer answers.
    if (name !== 'preparing' && snapshot.value === known) snapshot.value = undefined
  }

  const reload = () => request('listing', list)

  async function list(current: Current) {
    plan.value = undefined
    await current(reopenUnverifiedConflictReviews(bookId))
    if (isOnline.value) {
      const settled = askForLostReplies().catch((problem) =>
        console.warn('[Conflicts] 发送结果未能核对:', problem),
      )
      await current(settled)
    }
    const found = await current(loadConflictGroups(bookId))
    groups.value = found
    isListed.value = true
    if (!group.value) turnTo(found[0]?.key ?? '')
    await read(current)
  }

  function select(key: string) {
    turnTo(key)
    return request('reading', read)
  }

  function turnTo(key: string) {
    selectedKey.value = key
    snapshot.value = undefined
    plan.value = undefined
    forgetCorrections()
  }

  /** Asks how the server has the selected records now. */
  async function read(current: Current) {
    if (!group.value || !isOnline.value) return
    take(await current(fetchRecoverySnapshot(bookId, group.value.entity_ids)))
  }

  function take(answer: RecoverySnapshot, known?: RecoverySnapshot) {
    former.value = known
    snapshot.value = answer
    readAt.value = formatChinaTime()
  }

  /** The version that the person has chosen. */
  const chosen = computed(() => (plan.value || activity.value === 'preparing' ? decision.value : undefined))

  /** Works out what the decision would do. */
  const prepare = (wanted: ConflictDecision) =>
    request('preparing', async (current) => {
      plan.value = undefined
      decision.value = wanted
      const patch = wanted === 'RESUBMIT_LOCAL' && !endsInDeletion.value ? correctedFields.value : undefined
      plan.value = await current(prepareConflictPlan(selectedKey.value, snapshot.value!, wanted, patch))
    })

  /** A second press on the same version takes the choice back. */
  function choose(wanted: ConflictDecision) {
    if (plan.value && wanted === decision.value) plan.value = undefined
    else void prepare(wanted)
  }

  const confirm = () =>
    request('applying', async (current) => {
      const { new_sync_ids } = await apply(current).catch((problem) => {
        // News of the book may have overtaken the answer of the server.
        if (problem?.code === 'STALE_RECOVERY_PLAN') return apply(current)
        throw problem
      })
      success.value =
        decision.value === 'ADOPT_SERVER'
          ? '已采用云端现状，原始本地操作保留在归档中。'
          : `已生成 ${new_sync_ids.length} 项新操作，等待同步；原始操作保留在归档中。`
      await list(current)
    })

  /** Does what was shown, provided that the server still says the same. */
  async function apply(current: Current) {
    const fresh = await current(fetchRecoverySnapshot(bookId, group.value!.entity_ids))
    if (!isSameState(fresh, snapshot.value!)) {
      take(fresh, snapshot.value)
      throw new Failure('云端流水、权限或引用已变化，请核对新数据并重新准备。尚未修改本地队列或归档。')
    }
    return current(applyConflictPlan({ ...plan.value!, snapshot: fresh }))
  }

  /** Finds out what became of changes that were sent once and never answered, and sends those that only wait. */
  const unlock = () =>
    request('checking', async (current) => {
      const { acked, released, cancelled } = await current(askForLostReplies())
      await current(syncNow())
      const key = selectedKey.value
      await list(current)
      const isSettled = acked.length + released.length + cancelled.length > 0
      if (!isSettled && key === selectedKey.value && !group.value?.can_resolve) {
        throw new Failure('云端还没有给出新的结果，这一项仍不能核对。本地修改继续保留，请稍后再试。')
      }
      success.value = isSettled
        ? `云端状态核对完成：已确认 ${acked.length} 笔，释放 ${released.length} 笔，取消 ${cancelled.length} 笔过期发送。`
        : '已完成云端状态核对并刷新。'
    })

  const askForLostReplies = () =>
    reconcileStaleDispatch(bookId, (book, events) => fetchMutationStatus(book, events))

  void reload()
  watch(isOnline, (online) => {
    if (online && group.value) void reload()
  })

  watch(live(captureOwner), close)

  return {
    isOnline,
    groups,
    isListed,
    group,
    snapshot,
    readAt,
    former,
    plan,
    chosen,
    corrections,
    correctedFields,
    activity,
    isApplying,
    error,
    success,
    canAdopt,
    canResubmit,
    onlyServer,
    reload,
    select,
    correct,
    prepare,
    choose,
    confirm,
    unlock,
  }
}
