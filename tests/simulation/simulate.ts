import { checkGone, checkSent, createChecks } from './checks'
import { MINUTE } from './clock'
import { createDecisions } from './decisions'
import { createDeeds } from './deeds'
import { createDeletions } from './deletions'
import type { Page } from './device'
import { openHousehold } from './household'
import { createIdeas } from './ideas'
import type { PageStarter } from './load-page'
import { createLosses } from './lost-devices'
import { createModel } from './model'
import { createOlderCopy } from './older-copy'
import { createPayments } from './payments'
import { createPlans } from './plans'
import { createServerDeeds } from './server-deeds'
import type { Story } from './story'
import { takeUpBook } from './take-up-book'
import { watchReplies } from './witness'
import { createWorld, type World } from './world'

const STEPS = 250
const PAUSES = [50, 50, 300, 2_000, 5_000, 20_000, 70_000]
const MOST_ROUNDS = 10

/** All is well again, or the server goes back to a copy from the middle of the story. */
export type Ending = 'well' | 'older-copy'

/** Plays what follows from the seed, and gives the story and, if a promise was broken, the failure. */
export async function simulate(
  seed: number,
  startPage: PageStarter,
  ending: Ending = 'well',
): Promise<{ story: Story; failure?: Error }> {
  const world = createWorld(seed)
  const { story } = world
  try {
    await play(world, startPage, ending)
    return { story }
  } catch (failure) {
    return { story, failure: failure as Error }
  } finally {
    world.end()
  }
}

/**
 * Lets people keep their books on several devices while lines break, pages crash and the server restarts. Then all is well
 * again, they decide what is left to decide, and every device and the server must hold what the model expects.
 */
async function play(world: World, startPage: PageStarter, ending: Ending) {
  const { chance, clock, story } = world
  const model = createModel()
  const household = await openHousehold(world, startPage, (memberships, accounts) =>
    watchReplies(world, model, memberships, accounts),
  )
  const { accounts, books, devices, line, pages } = household
  const { decide, callOff } = createDecisions(world, household, model)
  const { checkScreen, checkRefused, checkServer, readArchive } = createChecks(household, model)
  const ideas = createIdeas(chance)
  const deeds = createDeeds(world, household, ideas, model)
  const serverDeeds = createServerDeeds(world, ideas, model)
  const plans = createPlans(world, household, ideas, model)
  const payments = createPayments(world, household, ideas, model)
  const deletions = createDeletions(world, household, model, deeds.record)
  const losses = createLosses(world, household, model)
  const endWithOlderCopy = createOlderCopy(world, household, model, decide)

  const happenings: [weight: number, (page: Page) => unknown][] = [
    [24, deeds.record],
    [20, deeds.edit],
    [7, deeds.remove],
    [8, deeds.transfer],
    [8, deeds.count],
    [3, plans.add],
    [6, plans.run],
    [6, payments.pay],
    [2, ({ device }) => device.shell && payments.lookIntoInbox([...device.pages][0]!)],
    [2, deeds.addLabel],
    [3, deeds.rename],
    [2, deeds.arrange],
    [2, deeds.dropLabel],
    [3, decide],
    [8, callOff],
    [6, turnToSomeBook],
    [4, ({ app }) => void app.syncNow()],
    [4, ({ app }) => void app.loadMonthBill(`2027-0${chance.between(1, 3)}`).catch(() => {})],
    [8, ({ app }) => app.ensureFinancialProjection()],
    [4, checkScreen],
    [6, ({ device }) => household.setOnline(device, !device.isOnline)],
    [1, ({ device }) => household.setClock(device)],
    [3, fillDisk],
    [3, (page) => page.hide()],
    [2, ({ device, session }) => device.pages.size < 2 && household.open(device, new Map(session))],
    [4, crash],
    [4, deeds.crashWhileSaving],
    [1, household.signInAgain],
    [1, household.restartServer],
    [3, killServer],
    [1, () => devices.length < 4 && !accounts.isBanned(household.owner) && household.join('tablet')],
    [1, ({ device }) => accounts.ban(device.owner)],
    [12, accounts.liftBans],
    [1, ({ device }) => accounts.resetPassword(device.owner)],
    [10, household.signInWhereEnded],
    // An older copy would not know who came since then.
    [ending === 'well' ? 3 : 0, deletions.addSubAccount],
    [ending === 'well' ? 1 : 0, deletions.deleteGuest],
    [3, loseDevice],
    [8, ({ device }) => losses.claim([...device.pages][0]!)],
    [1, household.remove],
    [4, () => household.comeOrGo(pages())],
    [2, household.changeRights],
    [4, ({ app }) => void app.loadBookList()],
    [10, serverDeeds.restore],
    [4, moveWhatOthersCorrect],
    [10, serverDeeds.settle],
    [4, serverDeeds.clear],
    [6, serverDeeds.importBills],
    [4, serverDeeds.tellAssistant],
    [6, serverDeeds.planBudget],
  ]

  try {
    for (const book of books) await takeUpBook(household, model, book)
    line.isBad = true
    const copiedAt = ending === 'older-copy' ? chance.between(60, STEPS - 40) : undefined
    let copy = ''
    for (let step = 0; step < STEPS; step++) {
      if (step === copiedAt) copy = await household.copyServer()
      const page = chance.pick(pages())
      page.show()
      await clock.pass(chance.pick(PAUSES))
      await readArchive(page)
      await chance.weigh(happenings)(page)
    }
    if (copy) return await endWithOlderCopy(copy)
    await comeToRest()
    await checkAll()
  } finally {
    await household.close()
  }

  async function turnToSomeBook({ app, device }: Page) {
    const known = app.getCachedBooks()
    // A new device has perhaps not heard of any yet.
    if (!known.length) return
    const book = chance.pick(known).id
    story.tell(device.name, 'turns to', book)
    await clock.wait(app.switchBook(book))
  }

  async function crash(page: Page) {
    void page.app.syncNow()
    await household.crash(page)
    if (!page.device.pages.size) await household.open(page.device, page.session)
  }

  /** The server goes through a whole book, and hears of corrections in between. */
  async function moveWhatOthersCorrect(page: Page) {
    serverDeeds.migrate(page)
    for (let corrections = 0; corrections < 5; corrections++) {
      await clock.pass(chance.between(100, 3_000))
      const other = chance.pick(pages())
      await deeds.edit(other)
      void other.app.syncNow()
    }
  }

  /** Most often while it books what somebody has just recorded. */
  async function killServer(page: Page) {
    await deeds.record(page)
    await deeds.transfer(page)
    await household.killServer(page)
  }

  /** After a while without a network somebody goes on with a new device. The old one turns up some day. */
  async function loseDevice(page: Page) {
    if (losses.isOver() || accounts.isBanned(page.device.owner)) return
    household.setOnline(page.device, false)
    for (const deed of [deeds.record, deeds.edit, deeds.transfer, deeds.record, deeds.remove, deeds.edit]) {
      await deed(page)
    }
    await losses.claim(await losses.replace(page))
  }

  /**
   * The lines hold. Whoever opens the main book only need not think of the others: what was done in them is sent all the
   * same. Then people open them, too, until nothing is left to decide.
   */
  async function comeToRest() {
    story.tell('all', 'is well again')
    line.isBad = false
    for (const device of devices) {
      household.setOnline(device, true)
      device.failures = 0
    }
    for (const page of pages()) page.show()
    // Whatever is still on its way arrives, also who comes and who goes.
    await clock.pass(3 * MINUTE)
    await accounts.liftBans()
    await household.signInWhereEnded()
    for (const device of devices) {
      const { app } = [...device.pages][0]!
      await clock.wait(app.refreshBooks())
      // Whoever has just been told that the open book is no longer theirs finds the others a moment later.
      await clock.pass(10_000)
      await clock.wait(app.switchBook(household.booksOf(device)[0]!))
    }
    await clock.pass(5 * MINUTE)
    for (const page of pages()) checkSent(page)

    for (let round = 0; round < MOST_ROUNDS; round++) {
      for (const device of devices) {
        const [page] = device.pages
        await readArchive(page!)
        for (const book of household.booksOf(device)) await lookThrough(page!, book)
      }
      if (!devices.some(({ name }) => model.waiting(name).length)) return
    }
    const left = devices.flatMap(({ name }) => model.waiting(name))
    throw new Error(`It is never settled: ${JSON.stringify(left)}`)
  }

  async function lookThrough(page: Page, book: string) {
    // Whoever takes up a device finds done what had failed.
    page.hide()
    page.show()
    await clock.wait(page.app.switchBook(book))
    await clock.pass(1 * MINUTE)
    checkRefused(page)
    await clock.wait(page.app.runDuePlans())
    if (page.device.shell) await payments.lookIntoInbox(page)
    await decide(page)
    await clock.wait(page.app.syncNow())
  }

  /** Each page as it is, and then the devices as a new page finds them. */
  async function checkAll() {
    payments.checkPayments()
    deletions.checkDeleted()
    for (const book of books) {
      await checkServer(book)
      await plans.checkPlans(book)
    }
    for (const page of pages()) await checkPage(page)
    for (const device of devices) {
      const [page, ...others] = device.pages
      for (const other of [page!, ...others]) other.close()
      await checkPage(await household.open(device, page!.session))
    }
  }

  async function checkPage(page: Page) {
    const { app, device } = page
    const own = household.booksOf(device)
    for (const book of model.books.keys()) if (!own.includes(book)) await checkGone(page, book)
    for (const book of own) {
      await clock.wait(app.switchBook(book))
      const latest = clock.now() + 2 * MINUTE
      while (!(await checkScreen(page))) {
        const { reason = 'balances' } = app.getFinancialProjection()
        if (clock.now() > latest) {
          throw new Error(`The ${device.name} says "${app.chipText()}" and "${reason}" when all is done.`)
        }
        await clock.wait(app.ensureFinancialProjection())
        await clock.pass(10_000)
      }
    }
  }
}

/** Or makes room on it again. */
function fillDisk({ device }: Page) {
  device.failures = device.failures ? 0 : 0.1
}
