import { createHash } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import { compareTexts } from '@/base/compare-texts'
import { receiptAddress } from '@/ledger/receipt-address'
import { MISSING } from '@/ledger/rights'
import type { TransactionRow } from '@/ledger/types'
import { BILLS } from './bills'
import { effectOn, type Deed, type Entry } from './book'
import type { Device, Page } from './device'
import type { Household } from './household'
import { inYuan, SETTLED, type Ideas } from './ideas'
import type { Application } from './load-page'
import { moneyIn, type Model } from './model'
import { entriesOn, hasLists, labelsOn, moneyOn, readEntries, thingOf } from './screen'
import type { World } from './world'

/** What somebody is about to do, by what they see on the screen. */
interface Intention {
  save(): Promise<unknown>
  /** Recognises on a screen that it was done. */
  find(app: Application): Deed | undefined
}

type Intend = (app: Application, device: Device) => Intention | undefined | Promise<Intention | undefined>

const EXPECTED_REFUSALS = [
  '分类仍有预算，请先联网处理相关预算后再删除分类',
  // News from another device came while a balance was being corrected.
  '已发现云端新变更，财务基线待更新',
  // The disk was full.
  '本地保存未完成，请重试',
  '这次没有保存，本机存储空间可能已满。请清理后重试。',
  // Another page of the device had deleted it, and was gone before it could tell.
  '修改目标不存在',
  '此资料尚有被拒绝的操作，请先在同步中心核对',
  '账户有财务历史或待同步账目，请保留账户；可在账户展示设置中隐藏',
  '完整账本基线中此账户仍有财务历史，请保留账户；可在账户展示设置中隐藏',
  '仅能删除余额为零且没有财务历史的闲置账户',
]

/** What only those read who may lose their rights. */
const REFUSED_TO_GUESTS = [MISSING.add, MISSING.edit, MISSING.delete]

/** What people do with their ledger. */
export function createDeeds(
  { chance, clock, story }: World,
  household: Household,
  ideas: Ideas,
  model: Model,
) {
  /** Some of what people type stands in their files, too. */
  const billsToType = [...BILLS]
  const { newNotes, newAmount, newOrder, newNumber, someDay, someTime } = ideas

  function someAccount(app: Application): string {
    const accounts = app.getCachedAccounts()
    return chance.pick([...accounts.slice(0, 2), ...accounts.slice(-2)]).id
  }

  const someCategory = (app: Application) => chance.pick(app.getCachedCategories('EXPENSE')).id

  /** Somebody takes a picture, which the device keeps before the record that shows it. */
  function takePicture(app: Application) {
    const content = Buffer.from(`GIF89a ${newNumber()}`)
    const digest = createHash('sha256').update(content).digest('hex')
    const pictures = JSON.stringify([receiptAddress(app.getActiveBookId(), digest)])
    const blob = new Blob([content], { type: 'image/gif' })
    const store = () =>
      app.saveReceiptAttachments([{ blob, filename: `${digest}.gif` }], app.captureIdentity())
    return { pictures, store }
  }

  /** Most often one of those at the top, or of those recorded last, so that people meet. */
  function someEntry(app: Application): [thing: string, Entry] | undefined {
    const rows = app.listBookRows()
    if (chance.happens(0.5)) rows.sort(lastRecordedFirst)
    const entries = [...readEntries(rows)]
    return entries.length ? chance.pick(chance.happens(0.7) ? entries.slice(0, 3) : entries) : undefined
  }

  /** What was settled is often taken back. */
  function someMistake(app: Application) {
    const settled = [...entriesOn(app)].find(([, { notes }]) => notes.startsWith(SETTLED))
    return settled && chance.happens(0.4) ? settled : someEntry(app)
  }

  const someLabel = (app: Application) => chance.pick([...labelsOn(app)].slice(-6))
  const someRowOf = (app: Application, thing: string) =>
    chance.pick(app.listBookRows().filter((row) => thingOf(row) === thing)).id

  function record(app: Application): Intention {
    const picture = chance.happens(0.2) ? takePicture(app) : undefined
    const entry: Entry = {
      type: chance.pick(['EXPENSE', 'INCOME']),
      amount: newAmount(),
      day: someDay(),
      time: someTime(),
      notes: newNotes(),
      tag: '',
      category: someCategory(app),
      pictures: picture?.pictures ?? '',
      account: someAccount(app),
      version: 1,
      ...(chance.happens(0.1) && billsToType.pop()),
    }
    return {
      async save() {
        await picture?.store()
        return app.createTransaction(fieldsOf(entry))
      },
      find: findNew(entry),
    }
  }

  function transfer(app: Application): Intention | undefined {
    const [account, to] = [someAccount(app), someAccount(app)]
    if (account === to) return undefined
    const day = app.formatLocalDate()
    const entry: Entry = {
      type: 'TRANSFER',
      amount: newAmount(),
      day,
      time: app.formatChinaTime(),
      notes: newNotes(),
      tag: '',
      category: '',
      pictures: '',
      account,
      to,
      version: 1,
    }
    const { amount, notes } = fieldsOf(entry)
    const input = { from_account_id: account, to_account_id: to, amount, remark: notes }
    return { save: () => app.createTransfer(input), find: findNew(entry) }
  }

  function edit(app: Application): Intention | undefined {
    const found = someEntry(app)
    if (!found) return undefined
    const [thing, saw] = found
    const picture = saw.to || chance.happens(0.8) ? undefined : takePicture(app)
    const wish: Partial<Entry> = chance.pick([
      { notes: newNotes() },
      { amount: newAmount() },
      { notes: newNotes(), day: someDay(), time: someTime() },
      { notes: newNotes(), category: saw.to ? '' : someCategory(app) },
      { tag: `标签${newNumber()}` },
      { notes: newNotes(), account: saw.to ? saw.account : someAccount(app) },
    ])
    const change = differences(saw, { ...saw, ...wish, ...(picture && { pictures: picture.pictures }) })
    const changed = { ...saw, ...change, version: saw.version + 1 }
    const patch = differences(fieldsOf(saw), fieldsOf(changed))
    return {
      async save() {
        await picture?.store()
        return app.updateTransaction(someRowOf(app, thing), patch)
      },
      find: (screen) =>
        isDeepStrictEqual(entriesOn(screen).get(thing), changed)
          ? { thing, does: 'edit', saw, change }
          : undefined,
    }
  }

  function remove(app: Application): Intention | undefined {
    const found = someMistake(app)
    if (!found) return undefined
    const [thing, saw] = found
    return {
      save: () => app.deleteTransaction(someRowOf(app, thing)),
      find: (screen) => (entriesOn(screen).has(thing) ? undefined : { thing, does: 'delete', saw }),
    }
  }

  /** Counts the money in an account, and sets its balance right. */
  async function count(app: Application): Promise<Intention | undefined> {
    await clock.wait(app.ensureFinancialProjection())
    await clock.pass(3_000)
    if (!hasLists(app)) return undefined
    const account = someAccount(app)
    const saw = moneyOn(app)?.get(account)
    if (!saw) return undefined
    const balance = newAmount()
    return {
      save: () => app.adjustAccountBalance(account, inYuan(balance), '', String(saw.balance)),
      find(screen) {
        const shown = moneyOn(screen)?.get(account)
        const isDone = !shown || shown.balance === balance
        return isDone ? { thing: moneyIn(account), does: 'count', account, saw, balance } : undefined
      },
    }
  }

  function addLabel(app: Application): Intention {
    const name = `新${newNumber()}`
    const isCategory = chance.happens(0.5)
    return {
      save: () => (isCategory ? app.createCategory({ name, type: 'EXPENSE' }) : app.createAccount({ name })),
      find(screen) {
        const found = [...labelsOn(screen)].find(([, label]) => label.name === name)
        return found && { thing: found[0], does: 'label', label: found[1] }
      },
    }
  }

  function rename(app: Application): Intention {
    const [id, { kind, name: former }] = someLabel(app)
    const change = { name: `改${newNumber()}` }
    return {
      save: () => (kind === 'category' ? app.updateCategory(id, change) : app.updateAccount(id, change)),
      find: (screen) =>
        labelsOn(screen).get(id)?.name === change.name
          ? { thing: id, does: 'relabel', labels: [{ id, saw: { name: former }, change }] }
          : undefined,
    }
  }

  function arrange(app: Application): Intention | undefined {
    const isCategory = chance.happens(0.5)
    const rows: { id: string; sort_order?: number }[] = isCategory
      ? app.getCachedCategories('EXPENSE')
      : app.getCachedAccounts()
    const [first, second] = [chance.pick(rows), chance.pick(rows)]
    if (first === second) return undefined
    const labels = [first, second].map(({ id, sort_order: order = 0 }) => ({
      id,
      saw: { order },
      change: { order: newOrder() },
    }))
    const orders = labels.map(({ id, change }) => ({ id, sort_order: change.order }))
    return {
      save: () => (isCategory ? app.reorderCategories(orders) : app.reorderAccounts(orders)),
      find: (screen) =>
        labelsOn(screen).get(first.id)?.order === orders[0]!.sort_order
          ? { thing: first.id, does: 'relabel', labels }
          : undefined,
    }
  }

  function dropLabel(app: Application): Intention {
    const [thing, saw] = someLabel(app)
    return {
      save: () => (saw.kind === 'category' ? app.deleteCategory(thing) : app.deleteAccount(thing)),
      find: (screen) => (labelsOn(screen).has(thing) ? undefined : { thing, does: 'unlabel', saw }),
    }
  }

  /** Does it. What is said to be saved stands on the screen at once, whatever becomes of the line. */
  const doing = (intend: Intend) => async (page: Page) => {
    if (!hasLists(page.app)) return undefined
    const intention = await intend(page.app, page.device)
    const book = page.app.getActiveBookId()
    if (!intention || (await clock.wait(unlessRefused(page, intention))) === false) return undefined
    // Somebody has removed them at this very moment.
    if (page.app.getActiveBookId() !== book) return undefined
    const deed = intention.find(page.app)
    if (!deed) throw new Error(`The ${page.device.name} says that it is saved, and does not show it.`)
    keep(page, deed)
    return deed
  }

  const unlessRefused = ({ device }: Page, { save }: Intention) =>
    save().catch((error: Error) => {
      const isGuests = device.owner !== household.owner && REFUSED_TO_GUESTS.includes(error.message)
      if (!isGuests && !EXPECTED_REFUSALS.includes(error.message)) throw error
      return false
    })

  /** The balances follow at once, too, also without a network. */
  const movingMoney = (intend: Intend) => async (page: Page) => {
    const { app, device } = page
    const before = moneyOn(app)
    const deed = await doing(intend)(page)
    const now = moneyOn(app)
    if (deed?.does !== 'record' || !before || !now) return
    for (const [account, { balance }] of before) {
      const expected = balance + effectOn(account, deed.entry)
      const shown = now.get(account)?.balance
      if (shown !== expected)
        throw new Error(`${account} has ${shown} on the ${device.name}, not ${expected}.`)
    }
  }

  /** The page is gone before it has said anything. The next one shows whether it was saved. */
  async function crashWhileSaving(page: Page) {
    if (!hasLists(page.app)) return
    const book = page.app.getActiveBookId()
    const intention = chance.pick([record, transfer, edit, remove, addLabel, rename, arrange])(page.app)
    if (!intention) return
    intention.save().catch(() => {})
    await household.crash(page)
    const next = await household.open(page.device, page.session)
    const deed = next.app.getActiveBookId() === book && intention.find(next.app)
    if (deed) keep(next, deed)
  }

  function keep({ app, device }: Page, deed: Deed) {
    story.tell(device.name, deed)
    model.saved(device.name, app.getActiveBookId(), deed)
  }

  return {
    record: movingMoney(record),
    transfer: movingMoney(transfer),
    edit: doing(edit),
    remove: doing(remove),
    count: doing(count),
    addLabel: doing(addLabel),
    rename: doing(rename),
    arrange: doing(arrange),
    dropLabel: doing(dropLabel),
    crashWhileSaving,
  }
}

const fieldsOf = ({ type, amount, day, time, notes, tag, category, pictures, account }: Entry) => ({
  type,
  amount: inYuan(amount),
  trans_date: day,
  trans_time: time,
  notes,
  tag: tag || null,
  category_id: category || null,
  images: pictures,
  account_id: account,
})

const lastRecordedFirst = (one: TransactionRow, other: TransactionRow) =>
  compareTexts(other.created_at ?? '', one.created_at ?? '')

const findNew =
  (entry: Entry) =>
  (screen: Application): Deed | undefined => {
    const found = [...entriesOn(screen)].find(([, shown]) => isDeepStrictEqual(shown, entry))
    return found && { thing: found[0], does: 'record', entry }
  }

const differences = <T extends object>(former: T, changed: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(changed).filter(([field, value]) => value !== former[field as keyof T]),
  ) as Partial<T>
