import type { ConflictGroup } from '@/storage/conflicts/conflict-groups'
import type { Page } from './device'
import type { Household } from './household'
import { moneyIn, type Model } from './model'
import { readEntries } from './screen'
import type { World } from './world'

/** How people settle what the server has refused, or never answered. */
export function createDecisions({ chance, clock, story }: World, household: Household, model: Model) {
  /** Decides one thing after the other. With a bad line some of it stays for the next time. */
  async function decide(page: Page) {
    const { app, device } = page
    // Whoever has just been told that the open book is no longer theirs finds the others a moment later.
    if (!app.getActiveBookId()) return
    for (;;) {
      const groups = await clock.wait(app.loadConflictGroups())
      const group = groups.find(({ can_resolve }) => can_resolve)
      if (!group) return
      try {
        await settle(page, group)
      } catch (error) {
        // What was set free by the last decision has been sent meanwhile: they look again.
        if ((error as { code?: string }).code === 'STALE_RECOVERY_PLAN') continue
        if (!household.line.isBad) throw error
        story.tell(device.name, 'could not decide:', error)
        return
      }
    }
  }

  async function settle({ app, device }: Page, group: ConflictGroup) {
    const { key, book_id, entity_type, entity_ids } = group
    const snapshot = await clock.wait(app.fetchRecoverySnapshot(book_id, entity_ids))
    const adopt = () => app.prepareConflictPlan(key, snapshot, 'ADOPT_SERVER')
    const resubmit = () => app.prepareConflictPlan(key, snapshot, 'RESUBMIT_LOCAL')
    const isStubborn = entity_type === 'transaction' && chance.happens(0.6)
    // Some changes can't be sent again; the application says why.
    const plan = await clock.wait(isStubborn ? resubmit().catch(adopt) : adopt())
    await clock.wait(app.applyConflictPlan(plan))

    story.tell(device.name, 'decides', plan.decision, key)
    if (plan.decision === 'ADOPT_SERVER') {
      for (const thing of thingsOf(group)) model.yielded(device.name, book_id, thing)
    } else {
      for (const [thing, entry] of readEntries(snapshot.transactions)) {
        model.insisted(device.name, book_id, thing, entry)
      }
    }
  }

  /** Gives up what was sent a while ago and never answered. */
  async function callOff({ app, device }: Page) {
    const sent = app.listStaleDispatches().map(({ sync_id }) => sync_id)
    if (!sent.length) return
    story.tell(device.name, 'gives up', sent)
    await clock.wait(app.cancelPendingMutations(sent).catch(() => {}))
  }

  return { decide, callOff }
}

function thingsOf({ entity_type, entity_id, entity_ids, batch_id }: ConflictGroup): string[] {
  if (entity_type === 'account_adjust') return [moneyIn(entity_id)]
  return batch_id ? [batch_id] : entity_ids
}
