import type { Device, Page } from './device'
import type { Household } from './household'
import type { Model } from './model'
import { sentOf } from './witness'
import type { World } from './world'

/** Devices that are lost, and turn up again one day. */
export function createLosses({ chance, clock, story }: World, household: Household, model: Model) {
  /** What their owners had put elsewhere, by the device that is to go on with it. */
  const packages = new Map<Device, string>()

  /** Its owner signs in on a new one, with a package that holds all that was on the other. */
  async function replace({ app, device }: Page): Promise<Page> {
    const { owner, name } = device
    const held = await clock.wait(app.withSessionStore(app.recoverySnapshot))
    const writing = { encrypted: false, guard: () => {} }
    const sidecars = app.captureRecoverySidecars(owner.user.id)
    const { text } = await clock.wait(app.createRecoveryPackage(owner.user.id, held, sidecars, writing))
    const content = await text.text()
    model.packed(device, app.unconfirmedEvents(held.outbox, held.conflicts).map(sentOf))
    story.tell(name, 'is lost, and has exported', held.outbox.length, 'changes')

    await household.join(`new ${name}`, owner)
    const next = household.devices.at(-1)!
    const [page] = next.pages
    const { integrity } = JSON.parse(content)
    await clock.wait(page!.app.importRecoveryPackage(content, integrity.digest))
    packages.set(next, integrity.digest)
    return page!
  }

  /**
   * Takes over what the server never received of the book that is open, most often when the line is good: it takes many
   * requests. If that is not possible now, there are other days.
   */
  async function claim(page: Page) {
    const { app, device } = page
    const id = packages.get(device)
    if (!id) return
    household.line.isBad = chance.happens(0.2)
    try {
      let report = await clock.wait(app.prepareOfflineClaim(id))
      if (report.canLeaveOthers) report = await clock.wait(app.prepareOfflineClaim(id, true))
      const { blockers, ready, completed, held } = report
      story.tell(device.name, 'reads', { ready, completed, blockers, held: held.map(({ reason }) => reason) })
      if (report.canResume) await clock.wait(app.applyOfflineClaim(report))
    } catch (error) {
      if (!(error instanceof app.Failure)) throw error
      story.tell(device.name, 'could not claim:', error)
    } finally {
      household.line.isBad = true
    }
    noteClaims(page)
  }

  function noteClaims({ app, device }: Page) {
    const taken = model.claimed(device, app.listOutbox().map(sentOf))
    if (taken.length) story.tell(device.name, 'goes on with', taken)
  }

  return { replace, claim, isOver: () => packages.size > 0 }
}
