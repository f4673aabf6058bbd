/*
 * Holds the state of one recovery workspace for a Vue screen. It opens the workspace at once, and
 * saving, receipts and downloads then go through act, which hands them the opened workspace and
 * shows their words as the notice. After a save the state is read again from the store instead of
 * being patched, and the visible rows follow from it through useRows.
 */
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { Failure } from '@/base/failure'
import { nextTurn } from '@/base/slices'
import { useDeed } from '@/ui/use-deed'
import { downloadRecoveryPackage } from '../package/download-package'
import type { RecoveryPackage } from '../package/recovery-package'
import type { WorkspaceCommand } from './command'
import { exportWorkspacePackage } from './export-workspace'
import { readWorkspaceAttachment } from './read-attachment'
import { saveWorkspaceCommand } from './save-command'
import { readWorkspaceState, type WorkspaceState } from './store'
import { useRows } from './use-rows'
import { openRecoveryWorkspace, type WorkspaceHandle } from './workspace'

const FAILED = '工作区操作失败'
const NOTHING_LOST = '工作区操作失败，原材料仍保留'

/** Keeps books on top of a package. All of it happens on this device, whoever is signed in. */
export function useWorkspace(opened: RecoveryPackage) {
  /** Nothing until all records have been looked at. */
  const workspace = shallowRef<WorkspaceHandle>()
  const state = shallowRef<WorkspaceState>({ revision: 0, entries: [], events: [] })
  const bookId = ref('')
  const notice = ref('')
  const receipt = ref('')

  // Opening has a deed of its own: the failure handed out below tells only of opening, and busy
  // only of the later acts.
  const opening = useDeed({ inPlace: true })
  const { busy, attempt } = useDeed()
  let isLeft = false
  onScopeDispose(() => {
    // Work already under way looks at this flag: guard stops an export with it, and showReceipt
    // makes no object URL that nobody would revoke any more.
    isLeft = true
    opening.giveUp()
    URL.revokeObjectURL(receipt.value)
  })
  // Runs in sync, so that each replaced address is revoked. A queued watcher would miss one that
  // is replaced twice in the same tick.
  watch(receipt, (_shown, former) => URL.revokeObjectURL(former), { flush: 'sync' })

  const open = () =>
    opening.attempt(NOTHING_LOST, async (current) => {
      const found = await openRecoveryWorkspace(opened, () => current(nextTurn()))
      state.value = await current(readWorkspaceState(found))
      bookId.value = found.books[0]?.id ?? ''
      // Set last, because useRows searches nothing until there is a workspace: by then the state
      // and the first book are in place.
      workspace.value = found
    })
  void open()

  const { query, page, rows } = useRows(workspace, state, bookId)

  const act = (work: (workspace: WorkspaceHandle) => Promise<string | void>) =>
    attempt(
      FAILED,
      async () => {
        // Cleared before the work starts, so a failure does not leave the words of an earlier
        // success standing.
        notice.value = ''
        notice.value = (await work(workspace.value!)) ?? ''
      },
      NOTHING_LOST,
    )

  async function readState(handle: WorkspaceHandle) {
    state.value = await readWorkspaceState(handle)
    page.value = 0
  }

  const save = (command: WorkspaceCommand) =>
    act(async (handle) => {
      await saveWorkspaceCommand(handle, command)
      // If this reading fails, the save counts as failed although the change is stored. Sending
      // the same command again is then answered as a repeat.
      await readState(handle)
      if (command.action === 'DELETE') return '工作区账目已删除，原材料未改变。'
      // Former search words could hide the record that was just saved.
      query.value = ''
      return '已保存到离线工作区，尚未认领或同步。'
    })

  const showReceipt = (address: string) =>
    act(async (handle) => {
      const picture = await readWorkspaceAttachment(handle, bookId.value, address)
      if (!isLeft) receipt.value = URL.createObjectURL(picture)
    })

  function guard() {
    if (isLeft) throw new Failure('工作区已切换，导出已取消')
  }
  const download = (readPassword: () => string | undefined) =>
    act(async (handle) => {
      // Without a password, or with an empty one, the export is asked for unencrypted.
      const password = readPassword()
      const file = await exportWorkspacePackage(handle, { encrypted: Boolean(password), guard })
      const isTaken = await downloadRecoveryPackage(file, password, guard)
      return isTaken && '已导出含全部修改的恢复包，原材料仍独立保留。'
    })

  return {
    workspace,
    book: computed(() => workspace.value?.books.find(({ id }) => id === bookId.value)),
    bookId,
    changes: computed(() => state.value.events.length),
    query,
    page,
    rows,
    receipt,
    notice,
    /** Why there is no workspace. */
    failure: opening.failure,
    busy,
    // While no workspace has been opened, a refresh tries the opening again.
    refresh: () => (workspace.value ? act(readState) : open()),
    save,
    showReceipt,
    download,
  }
}
