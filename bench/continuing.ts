/*
 * Times four steps of work on a recovery package: opening it, searching, turning a page and saving
 * a record. The steps share one workspace and run in the order of the returned object, since the
 * first creates what the later ones change. A step ends when the workspace's rows change.
 */
import { effectScope, watch } from 'vue'
import { parseRecoveryPackage } from '@/recovery/package/parse-package'
import { commandBuilder } from '@/recovery/workspace/command-builder'
import { useWorkspace } from '@/recovery/workspace/use-workspace'
import { ensureRepositoryReady } from '@/storage/session'
import { longestTask, time } from './measure'
import { packageText } from './packing'

type Workspace = ReturnType<typeof useWorkspace>

/** Somebody keeps books on top of a package with the whole ledger. Each step ends when its records are shown. */
export async function continueOnPackage() {
  await ensureRepositoryReady()
  const opened = await parseRecoveryPackage(await packageText())
  let work!: Workspace
  return {
    opening: await measure(async () => {
      // The scope owns the effects of the workspace, as there is no component here to hold them.
      work = effectScope().run(() => useWorkspace(opened))!
      await newRows(work)
    }),
    searching: await measure(() => change(work, () => (work.query.value = '油'))),
    turning: await measure(async () => {
      // No await stands between clearing the search and setting the page, so both fall in the same
      // tick.
      work.query.value = ''
      await change(work, () => (work.page.value = 1))
    }),
    saving: await measure(() => change(work, () => work.save(newRecord(work.bookId.value)))),
  }
}

const newRecord = (bookId: string) =>
  commandBuilder(bookId)('CREATE', undefined, {
    type: 'EXPENSE',
    amount: '12.5',
    trans_date: '2027-01-16',
    trans_time: '08:20:00',
    notes: '煎饼',
    account_id: null,
    category_id: null,
  })

async function measure(step: () => Promise<unknown>) {
  let took = 0
  // The pauses inside longestTask lie outside time, so they don't add to took.
  const longest = await longestTask(async () => (took = await time(step)))
  return { took, longest }
}

async function change(work: Workspace, step: () => unknown) {
  // The watcher has to stand before the step runs; a change that came earlier would go unseen and
  // the wait would never end.
  const shown = newRows(work)
  await step()
  await shown
}

const newRows = ({ rows }: Workspace) =>
  new Promise<void>((resolve) => watch(rows, () => resolve(), { once: true }))
