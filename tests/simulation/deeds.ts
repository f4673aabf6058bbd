import { isDeepStrictEqual } from 'node:util'
import type { TransactionRow } from '@/ledger/types'
import type { Household, Tab } from './household'
import { effectOn, moneyOf, type Deed, type Entry, type Label, type Model } from './model'
import { entriesOn, labelsOn, moneyOn, thingOf } from './screen'
import type { World } from './world'

/** What somebody is about to do, by what they see on the screen. */
interface Intention {
  /** Gives false when the application says why it can't be done. */
  save(): Promise<unknown>
  /** Recognises on a screen that it was done. */
  find(tab: Tab): Deed | undefined
}

const PLANS = 30

/** What people do with their ledger. */
export function createDeeds(world: World, household: Household, model: Model) {
  const { chance, clock, note } = world
  let deeds = 0
  const planAccounts: Record<string, string> = {}

  // No two deeds leave the same behind: what somebody saw tells how new it was.
  const newNotes = () => `第${++deeds}笔`
  const newAmount = () => ++deeds * 100 + chance.between(0, 99)
  const someDay = () => `2027-0${chance.between(1, 3)}-${chance.between(10, 28)}`
  const inYuan = (minor: number) => (minor / 100).toFixed(2)

  function someAccount({ app }: Tab): string {
    const accounts = app.getCachedAccounts()
    return chance.pick([...accounts.slice(0, 2), ...accounts.slice(-2)]).id
  }

  /** Something that stands on the screen, most often one of the newest. */
  function someEntry({ app }: Tab): [thing: string, Entry] | undefined {
    const entries = [...entriesOn(app)]
    return entries.length ? chance.pick(chance.happens(0.7) ? entries.slice(0, 3) : entries) : undefined
  }

  const someLabel = ({ app }: Tab) => chance.pick([...labelsOn(app)].slice(-6))

  function record(tab: Tab): Intention {
    const entry: Entry = {
      type: chance.pick(['EXPENSE', 'INCOME']),
      amount: newAmount(),
      day: someDay(),
      notes: newNotes(),
      account: someAccount(tab),
    }
    const category_id = chance.pick(tab.app.getCachedCategories(entry.type as 'EXPENSE')).id
    return {
      save: () => tab.app.createTransaction({ ...fieldsOf(entry), category_id }),
      find: findNew(entry),
    }
  }

  function transfer(tab: Tab): Intention | undefined {
    const [account, to] = [someAccount(tab), someAccount(tab)]
    if (account === to) return undefined
    const day = new Date(clock.now() + 8 * 3_600_000).toISOString().slice(0, 10)
    const entry: Entry = { type: 'TRANSFER', amount: newAmount(), day, notes: newNotes(), account, to }
    const input = {
      from_account_id: account,
      to_account_id: to,
      amount: inYuan(entry.amount),
      remark: entry.notes,
    }
    return { save: () => tab.app.createTransfer(input), find: findNew(entry) }
  }

  /** A plan falls due on every device that is awake, and says the same on all of them. */
  function runPlan(tab: Tab): Intention | undefined {
    const ref = `schedule:${chance.between(1, PLANS)}`
    const accounts = tab.app.getCachedAccounts()
    const book = tab.app.getActiveBookId()
    planAccounts[book] ??= accounts[0]!.id
    const account = planAccounts[book]
    if (!accounts.some(({ id }) => id === account)) return undefined
    const entry: Entry = { type: 'EXPENSE', amount: 4_200, day: '2027-03-01', notes: ref, account }
    const input = { ...fieldsOf(entry), source: { type: 'SCHEDULED' as const, ref } }
    return {
      save: async () => !(await tab.app.createTransaction(input)).replayed,
      find: findNew(entry),
    }
  }

  const fieldsOf = (entry: Entry) => ({
    type: entry.type,
    amount: inYuan(entry.amount),
    trans_date: entry.day,
    notes: entry.notes,
    account_id: entry.account,
  })

  const findNew =
    (entry: Entry) =>
    ({ app }: Tab): Deed | undefined => {
      const found = [...entriesOn(app)].find(([, shown]) => isDeepStrictEqual(shown, entry))
      return found && { thing: found[0], does: 'record', entry }
    }

  function edit(tab: Tab): Intention | undefined {
    const found = someEntry(tab)
    if (!found) return undefined
    const [thing, saw] = found
    const wish: Partial<Entry> = chance.pick([
      { notes: newNotes() },
      { amount: newAmount() },
      { notes: newNotes(), day: someDay() },
      { notes: newNotes(), ...(saw.type !== 'TRANSFER' && { account: someAccount(tab) }) },
    ])
    const change = Object.fromEntries(
      Object.entries(wish).filter(([field, value]) => value !== saw[field as keyof Entry]),
    ) as Partial<Entry>
    const changed = { ...saw, ...change }
    const patch = Object.fromEntries(
      Object.entries(fieldsOf(changed)).filter(
        ([, value], index) => value !== Object.values(fieldsOf(saw))[index],
      ),
    ) as Partial<TransactionRow>
    return {
      save: () => tab.app.updateTransaction(someRowOf(tab, thing), patch),
      find: ({ app }) =>
        isDeepStrictEqual(entriesOn(app).get(thing), changed)
          ? { thing, does: 'edit', saw, change }
          : undefined,
    }
  }

  function remove(tab: Tab): Intention | undefined {
    const found = someEntry(tab)
    if (!found) return undefined
    const [thing, saw] = found
    return {
      save: () => tab.app.deleteTransaction(someRowOf(tab, thing)),
      find: ({ app }) => (entriesOn(app).has(thing) ? undefined : { thing, does: 'delete', saw }),
    }
  }

  const someRowOf = ({ app }: Tab, thing: string) =>
    chance.pick(app.listBookRows().filter((row) => thingOf(row) === thing)).id

  /** Counts the money on an account, and sets its balance right. */
  async function count(tab: Tab): Promise<Intention | undefined> {
    await clock.wait(tab.app.ensureFinancialProjection())
    await clock.pass(3_000)
    const shown = moneyOn(tab.app)
    if (!shown) return undefined
    const account = someAccount(tab)
    const saw = shown.get(account)
    if (!saw) return undefined
    const balance = newAmount()
    return {
      save: () => tab.app.adjustAccountBalance(account, inYuan(balance), '', String(saw.balance)),
      find({ app }) {
        const money = moneyOn(app)?.get(account)
        const isShown = !money || money.balance === balance
        return isShown ? { thing: moneyOf(account), does: 'count', account, saw, balance } : undefined
      },
    }
  }

  function addLabel({ app }: Tab): Intention {
    const kind = chance.pick(['category', 'account'] as const)
    const name = `新${++deeds}`
    return {
      save: () =>
        kind === 'category' ? app.createCategory({ name, type: 'EXPENSE' }) : app.createAccount({ name }),
      find(tab) {
        const found = [...labelsOn(tab.app)].find(([, label]) => label.name === name)
        return found && { thing: found[0], does: 'label', label: found[1] }
      },
    }
  }

  function rename({ app }: Tab): Intention {
    const [thing, { kind, name: former }] = chance.pick([...labelsOn(app)].slice(-6))
    const name = `改${++deeds}`
    return {
      save: () =>
        orRefused(
          kind === 'category' ? app.updateCategory(thing, { name }) : app.updateAccount(thing, { name }),
        ),
      find: (tab) =>
        labelsOn(tab.app).get(thing)?.name === name
          ? { thing, does: 'relabel', labels: [{ thing, saw: { name: former }, change: { name } }] }
          : undefined,
    }
  }

  function arrange({ app }: Tab): Intention | undefined {
    const kind = chance.pick(['category', 'account'] as const)
    const rows = kind === 'account' ? app.getCachedAccounts() : app.getCachedCategories('EXPENSE')
    const chosen = [chance.pick(rows), chance.pick(rows)]
    if (chosen[0] === chosen[1]) return undefined
    const labels = chosen.map(({ id, sort_order: order = 0 }) => ({
      thing: id,
      saw: { order },
      change: { order: 1_000 + ++deeds },
    }))
    const orders = labels.map(({ thing, change }) => ({ id: thing, sort_order: change.order }))
    const { thing, change } = labels[0]!
    return {
      save: () => orRefused(kind === 'account' ? app.reorderAccounts(orders) : app.reorderCategories(orders)),
      find: (tab) =>
        labelsOn(tab.app).get(thing)?.order === change.order ? { thing, does: 'relabel', labels } : undefined,
    }
  }

  function dropLabel(tab: Tab): Intention {
    const { app } = tab
    const [thing, saw] = someLabel(tab)
    return {
      save: () => orRefused(saw.kind === 'category' ? app.deleteCategory(thing) : app.deleteAccount(thing)),
      find: (other) => (labelsOn(other.app).has(thing) ? undefined : { thing, does: 'unlabel', saw }),
    }
  }

  /** Categories and accounts are refused on the device already when they could not be changed. */
  const orRefused = (saved: Promise<unknown>) =>
    saved.catch((error: Error) => {
      if (!EXPECTED_REFUSALS.includes(error.message)) throw error
      return false
    })

  /** What is said to be saved stands on the screen at once, and in the balances, whatever becomes of the line. */
  async function carryOut(tab: Tab, { save, find }: Intention) {
    const { app, device } = tab
    const before = moneyOn(app)
    if ((await clock.wait(save())) === false) return
    const deed = find(tab)
    if (!deed) throw new Error(`${device.name} says that it is saved, but does not show it.`)
    keep(tab, deed)
    const money = moneyOn(app)
    if (!money || !before || deed.does !== 'record') return
    for (const [account, { balance }] of before) {
      const expected = balance + effectOn(account, deed.entry)
      const shownBalance = money.get(account)?.balance ?? 0
      if (shownBalance !== expected)
        throw new Error(`${device.name} shows ${shownBalance} on ${account}, not ${expected}.`)
    }
  }

  /** The page is gone before it has said anything. The next one shows whether it was saved. */
  async function breakOff(tab: Tab, { save, find }: Intention) {
    void save()
    await household.crash(tab)
    const next = await household.open(tab.device, tab.browser.session)
    const deed = find(next)
    if (deed) keep(next, deed)
  }

  function keep({ app, device }: Tab, deed: Deed) {
    note(device.name, deed)
    model.saved(device.name, app.getActiveBookId(), deed)
  }

  const intentions = { record, transfer, runPlan, edit, remove, count, addLabel, rename, arrange, dropLabel }
  const CAN_BREAK = [record, transfer, edit, remove, addLabel, rename, arrange]

  return {
    ...(Object.fromEntries(
      Object.entries(intentions).map(([name, intend]) => [
        name,
        async (tab: Tab) => {
          const intention = await intend(tab)
          if (intention) await carryOut(tab, intention)
        },
      ]),
    ) as Record<keyof typeof intentions, (tab: Tab) => Promise<void>>),

    async crashWhileSaving(tab: Tab) {
      const intention = chance.pick(CAN_BREAK)(tab)
      if (intention) await breakOff(tab, intention)
    },
  }
}

const EXPECTED_REFUSALS = [
  '此资料尚有被拒绝的操作，请先在同步中心核对',
  '账户有财务历史或待同步账目，请保留账户；可在账户展示设置中隐藏',
  '完整账本基线中此账户仍有财务历史，请保留账户；可在账户展示设置中隐藏',
  '仅能删除余额为零且没有财务历史的闲置账户',
]
