// @vitest-environment node
import { expect, test } from 'vitest'
import { receiptAddress } from '@/ledger/receipt-address'
import { sourceTransactionId } from '@/ledger/record-sources'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import { openDevice } from '../../../../server/testing/device'
import { startHousehold } from '../../../../server/testing/household'
import { invite, join } from '../../../../server/testing/join-book'
import { transactionFingerprint } from '../../changes/fingerprints'
import type { LocalBookState } from '../../conflicts/book-state'
import { toPushedEvent } from '../../push-batch'
import { claimedEventKey } from '../../store/meta-keys'
import { verifySourceReceipts, type SourceReceipt } from '../sources'
import { judgeChains, planResumeChains } from './plan-resume-chains'
import { assertResumeState, findLocalObstacles } from './resume-state'
import { isAsLeft } from './server-copy'
import { collectSourceCreates } from './source-creates'
import { askServer, openPhone, type Fate, type Phone } from './test-phone'

// Somebody loses a phone. What it had written and how far that came is told in stories like `make booked, edit lost`.

const household = await startHousehold()
/**
 * The tests below share this one book, so records of earlier tests stay in it and a story has to
 * note where in the feed it begins.
 */
const owner = await household.register()
const guest = await household.register()
await join(guest, await invite(owner))
const server = await openDevice(owner)
const others = await openDevice(guest, owner.bookId)
const [bank, cash] = server.accounts

type Maker = (phone: Phone, fate: Fate) => Promise<unknown>

const RECORDS: Record<string, Maker> = {
  'an expense': (phone, fate) => phone.write('CREATE', server.record({ tag: '早饭', tags: ['早饭'] }), fate),
  'an expense without notes': (phone, fate) =>
    phone.write('CREATE', server.record({ notes: undefined }), fate),
  'a planned record': async (phone, fate) => phone.write('CREATE', await planned(), fate),
  'a record that another phone had planned, too': async (phone, fate) => {
    // The other phone's record has the same id, so the server already holds it when this phone
    // makes its own. If this CREATE is then lost, resumeRecord counts it as booked instead of
    // refusing it as a duplicate.
    const record = await planned()
    await others.push(
      others.event('transaction', 'CREATE', { ...record, created_at: '2026-05-01T00:00:00Z' }),
    )
    await phone.write('CREATE', record, fate)
  },
}
const TRANSFER: Record<string, Maker> = {
  'a transfer': (phone, fate) => phone.write('CREATE', server.transfer(), fate),
}
/**
 * These makers take no fate, because the server books a settlement through its own endpoint and
 * the phone then looks for it.
 */
const SETTLEMENTS: Record<string, Maker> = {
  'a settlement between two accounts': (phone) =>
    settle(phone, { from_account_id: bank!.id, to_account_id: cash!.id }),
  'a settlement out of one account': (phone) => settle(phone, { from_account_id: bank!.id }),
  'a settlement without an account': (phone) => settle(phone),
}

async function planned(): Promise<TransactionPayload> {
  // A UUID without dashes has 32 hex digits, so repeating it gives a reference of 64. Being
  // random, it makes a fresh plan for each call, while the id below comes from the book and this
  // reference, so devices that run the same plan share the id.
  const source_ref = `schedule:${crypto.randomUUID().replaceAll('-', '').repeat(2)}`
  const id = await sourceTransactionId(server.bookId, { type: 'SCHEDULED', ref: source_ref })
  return server.record({ id, source_type: 'SCHEDULED', source_ref })
}

/** The guest has paid for both, and the owner gives half of it back. */
async function settle(phone: Phone, accounts = {}) {
  // This expense lies in the month that is settled and creates a debt. The payment uses the amount
  // that the server reports for it, not one assumed here.
  await others.push(
    others.event('transaction', 'CREATE', others.record({ amount_minor: 6000, trans_date: '2026-06-01' })),
  )
  const path = `/api/books/${owner.bookId}`
  const [debt] = (await owner.get(`${path}/settlement?month=2026-06`)).body.settlement_transfers
  const { from_user_id, to_user_id, amount } = debt
  const payment = { month: '2026-06', from_user_id, to_user_id, amount, notes: '六月', ...accounts }
  expect(await owner.post(`${path}/settle`, payment)).toMatchObject({ status: 200 })
  await phone.look()
}

/**
 * Each edit step of a story takes the next entry, starting afresh with each story. The longest
 * story has four edits and uses them all; a fifth would change no field.
 */
const EDITS: Partial<TransactionRow>[] = [
  { tag: '外卖' },
  { amount: '20.00', notes: '晚饭', images: JSON.stringify([receiptAddress(server.bookId, 'a'.repeat(64))]) },
  { notes: null },
  { trans_date: '2026-05-02', notes: '夜宵' },
]

/** Plays a story of one record. What a transfer goes through is done to its legs in turn. */
async function play(make: Maker, story: string) {
  // Read before the story writes anything, so that all of its changes come after this point in the
  // feed.
  const since = (await askServer(server, { events: [] })).snapshot.latest_seq
  const phone = await openPhone(server, since)
  const edits = EDITS.values()
  for (const [count, step] of story.split(', ').entries()) {
    // The capture group keeps the rest of the step in one piece: `edit called off` gives `edit`
    // and `called off`. In `somebody edits` the second part is no fate but the other member's
    // deed.
    const [deed, fate] = step.split(/ (.*)/) as [string, Fate]
    const { rows } = await phone.state()
    const legs = rows.filter(({ type }) => type === 'TRANSFER')
    // With two legs, the step at index 1 goes to the second leg and the step at index 2 to the
    // first. Without legs the remainder is NaN, which finds nothing, so the single record is
    // taken. At the first step there may be no row yet, but `make` doesn't read it.
    const row = legs[count % legs.length] ?? rows[0]!
    if (deed === 'make') await make(phone, fate)
    if (deed === 'edit') {
      const { id, type, batch_id } = row
      await phone.write('UPDATE', { id, type, batch_id, ...edits.next().value }, fate)
    }
    if (deed === 'remove') await phone.write('DELETE', row, fate)
    if (deed === 'somebody') await meddle(row.id, fate, since)
  }
  return { left: await phone.state(), since }
}

async function meddle(id: string, deed: string, since: number) {
  // The record's last change in the feed tells its current version, which the new change has to
  // name. The check for empty codes below makes sure that the server raised no objection, as the
  // story would otherwise prove nothing.
  const { payload } = (await others.pull(since)).filter(({ entity_id }) => entity_id === id).at(-1)!
  const action = deed === 'edits' ? 'UPDATE' : 'DELETE'
  const change = others.event('transaction', action, { id, version: payload.version, notes: '我改的' })
  expect((await others.push(change)).codes).toEqual([])
}

/** What another phone makes of what the lost one has left. */
async function resume({ left, since }: Awaited<ReturnType<typeof play>>) {
  // Nothing is pushed between asking for the evidence and opening the other phone. If that phone
  // knew later changes than the snapshot, assertQuietBook would refuse it.
  const evidence = await askServer(server, left)
  const chains = planResumeChains(left.events, evidence, server.bookId, 'CNY')
  const other = await openPhone(server, since)
  assertResumeState(await other.state(), chains, evidence.snapshot)
  return chains
}

/**
 * Pairs each kind with each story. The first two entries of a row fill the placeholders in the
 * test's title.
 */
const tell = (kinds: Record<string, Maker>, stories: string[]) =>
  Object.entries(kinds).flatMap(([kind, make]) => stories.map((story) => [kind, story, make] as const))

test.each([
  ...tell({ ...RECORDS, ...TRANSFER }, [
    'make lost, edit lost, edit lost',
    'make lost, edit lost, remove lost',
    'make booked, edit lost',
    'make booked, edit booked, edit booked, remove lost',
    'make answered, edit lost, edit lost',
    'make answered, edit booked, edit booked, edit lost',
    'make answered, edit answered, remove lost',
  ]),
  ...tell({ ...RECORDS, ...TRANSFER, ...SETTLEMENTS }, [
    'make told, edit lost, edit lost, edit lost, edit lost',
    'make told, edit booked, edit booked, edit lost',
    'make told, edit answered, edit answered, edit lost',
    'make told, edit answered, edit booked, remove lost',
    'make told, edit told, remove lost',
  ]),
])('%s goes on: %s', async (_, story, make) => {
  const lost = await play(make, story)
  const chains = await resume(lost)
  // Both legs of a transfer carry the same events, and the set keeps them from being pushed twice.
  const events = new Set([...chains.values()].flatMap((chain) => chain.events))
  expect((await server.push(...[...events].map(toPushedEvent))).rejected).toEqual([])

  // Asked again after the push, so that the snapshot shows what the resumed events have made.
  const { snapshot } = await askServer(server, lost.left)
  const touched = lost.left.rows.filter(({ sync_status }) => sync_status === 'pending')
  // A chain that ends in a deletion has a null row and is left out here. Only the left side is
  // sorted, so the phone's rows have to come in the order of their ids.
  expect([...chains].flatMap(([id, { row }]) => (row ? id : [])).sort()).toEqual(touched.map(({ id }) => id))
  for (const [id, { row }] of chains) {
    const stored = snapshot.transactions.find((other) => other.id === id)!
    const shown = touched.find((other) => other.id === id)
    // The server has to hold what the chain promised, and the chain has to promise what the lost
    // phone showed. After a deletion the row is null: this line then looks for the deletion mark,
    // and the next compares null with null.
    expect(row ? isAsLeft(stored, row) : stored.is_deleted).toBeTruthy()
    expect(row && transactionFingerprint(row)).toBe(row && transactionFingerprint(shown!))
  }
})

const GONE = '云端缺少活跃流水基线，不能重建或复活'
/**
 * The first text is for records, the second for transfers. toThrow looks for a part of the
 * message, so the opening words are enough.
 */
const UNCLEAR = ['同一流水仅允许已完成前缀和未接收后缀', '转账只能接续已完成前缀后的完整未接收后缀'] as const

// Somebody else's edit of a record shows in two ways. It takes the server to version 2 while a
// lost edit still says 1, so the versions don't follow on. After a booked edit, the replayed
// result differs from what the server holds, and that is reported as a change from outside.
test.each([
  ['make called off, edit lost', ...UNCLEAR],
  ['make told, edit called off, edit lost', ...UNCLEAR],
  ['make told, edit lost, somebody edits', '连续操作版本不连续', '转账修改的双腿、原始来源或版本不连续'],
  ['make told, edit booked, somebody edits, edit lost', '请核对外部修改', '可能有外部修改'],
  ['make told, edit lost, somebody removes', GONE, GONE],
])('nothing goes on: %s', async (story, ofRecord, ofTransfer) => {
  // Settlements have no fate of their own, so they fit only stories that open with `make told`.
  const transfers = story.startsWith('make told') ? { ...TRANSFER, ...SETTLEMENTS } : TRANSFER
  for (const make of Object.values(RECORDS)) {
    await expect(play(make, story).then(resume)).rejects.toThrow(ofRecord)
  }
  for (const make of Object.values(transfers)) {
    await expect(play(make, story).then(resume)).rejects.toThrow(ofTransfer)
  }
})

// splitHistory finds nothing here that the server has not received, so it counts the whole history
// as booked, even the step called off at the end. The same step would refuse the chain if a lost
// one followed it.
test('what the server has booked, or what was called off last, has no need to go on', async () => {
  for (const make of [...Object.values(RECORDS), ...Object.values(TRANSFER)]) {
    expect(await play(make, 'make booked, edit booked, edit called off').then(resume)).toEqual(new Map())
  }
})

/**
 * Neither test that uses this category pushes it, so the server goes on lacking it.
 */
const SNACKS = { id: 'snacks', data: { name: '零食', type: 'EXPENSE', icon_key: 'food' } }

test('what is held up holds up nothing but itself and what builds on it', async () => {
  const phone = await openPhone(server)
  const [snack, bus, changed] = [server.record({ category_id: SNACKS.id }), server.record(), server.record()]
  await phone.write('CREATE', SNACKS, 'lost', 'category')
  await phone.write('CREATE', snack)
  await phone.write('CREATE', changed, 'told')
  await phone.write('UPDATE', { id: changed.id, notes: '我的' })
  // This takes the server to version 2, while the edit that waits on the phone still says 1.
  await meddle(changed.id, 'edits', 0)
  await phone.write('CREATE', bus)

  const { events } = await phone.state()
  const evidence = await askServer(server, { events })
  const verdicts = judgeChains(events, evidence, server.bookId, 'CNY')
  // Each verdict becomes a list of its record ids with the message at the end. One with an
  // obstacle has no chains and shows the message alone.
  expect(verdicts.map(({ chains, obstacle }) => [...chains.keys(), obstacle?.message])).toEqual([
    ['仅接续有明确顺序的普通收支，其他操作保留核对'],
    [snack.id, undefined],
    ['连续操作版本不连续，不能猜测缺失步骤'],
    [bus.id, undefined],
  ])
  // The snack names the new category, so its verdict points to the category's, although that one
  // is held up.
  expect(verdicts.map(({ after }) => after)).toEqual([[], [verdicts[0]], [], []])
  // Asked for as a whole, the package fails with its first obstacle, even though two of its
  // records could go on.
  expect(() => planResumeChains(events, evidence, server.bookId, 'CNY')).toThrow(verdicts[0]!.obstacle)
})

// The last entry is a part of the refusal's message. Where it is absent, assertResumeState has to
// let the chains pass.
test.each<[string, (phone: Phone, id: string) => Promise<unknown>, string?]>([
  ['a record of its own', (phone) => phone.write('CREATE', server.record())],
  ['a record that was corrected before its first sync', correctEarly],
  ['a transfer', (phone) => phone.write('CREATE', server.transfer()), '本机队列涉及相同流水'],
  ['a new category', (phone) => phone.write('CREATE', SNACKS, 'lost', 'category'), '本机仍有资料草稿'],
  ['a change of the same record', (phone, id) => phone.write('UPDATE', { id, notes: '这里' }), '相同流水'],
])('the other phone has %s', async (_, prepare, refusal) => {
  const { left, since } = await play(RECORDS['an expense']!, 'make told, edit lost')
  const other = await openPhone(server, since)
  await prepare(other, left.rows[0]!.id)

  const evidence = await askServer(server, left)
  const chains = planResumeChains(left.events, evidence, server.bookId, 'CNY')
  const state = await other.state()
  const assert = () => assertResumeState(state, chains, evidence.snapshot)
  if (refusal) expect(assert).toThrow(refusal)
  else assert()
})

/** The feed tells of the first change while the second waits. Nobody is asked about that. */
async function correctEarly(phone: Phone) {
  const record = server.record()
  await phone.write('CREATE', record, 'answered')
  await phone.write('UPDATE', { id: record.id, notes: '改过' })
  await phone.look()
  // The review has to be open, or the case would not show that hasOpenMatters lets this kind
  // through.
  expect((await phone.state()).reviews).toHaveLength(1)
}

test('a record goes on only from where both the server and the other phone have it', async () => {
  const { left, since } = await play(RECORDS['an expense']!, 'make told, edit lost')
  const { events } = left
  const evidence = await askServer(server, left)
  const chains = planResumeChains(events, evidence, server.bookId, 'CNY')
  const state = await (await openPhone(server, since)).state()
  const [row] = state.rows
  const obstacles = (change: Partial<LocalBookState>, latest_seq = evidence.snapshot.latest_seq) =>
    [...findLocalObstacles({ ...state, ...change }, chains, { ...evidence.snapshot, latest_seq })].map(
      ([id, { message }]) => [id, message],
    )

  const differs = [[row!.id, '本机流水与核验基线不一致，不能覆盖本机更新']]
  expect(obstacles({})).toEqual([])
  // A phone without the record may take the chain, as there is no row to overwrite.
  expect(obstacles({ rows: [] })).toEqual([])
  expect(obstacles({ rows: [{ ...row!, notes: '别的' }] })).toEqual(differs)
  // With the snapshot set back to where the story began, the phone has observed a later change
  // than the snapshot covers.
  expect(obstacles({}, since)).toEqual(differs)
  // The key alone decides; the value is not looked at.
  const claimed = { key: claimedEventKey(events[0]!.sync_id), value: {} }
  expect(obstacles({ meta: [claimed] })).toEqual([[row!.id, '本机已有此流水的财务意图或接续回执']])
})

test('a plan that another device had run first needs only its receipt, however the record stood then', async () => {
  const record = await planned()
  await others.push(others.event('transaction', 'CREATE', record))
  // Moves the record on, so the server's copy is no longer what the plan itself would make.
  await meddle(record.id, 'edits', 0)
  const phone = await openPhone(server)
  await phone.write('CREATE', record)
  await phone.write('UPDATE', { id: record.id, notes: '这个月的房租' })

  const { events, meta } = await phone.state()
  const receipts = meta.filter(({ key }) => key.startsWith('source:')) as SourceReceipt[]
  expect(receipts).toMatchObject([{ value: { version: 2 } }])
  const chains = planResumeChains(events, await askServer(server, { events }), server.bookId, 'CNY')
  await verifySourceReceipts(collectSourceCreates(events, chains, receipts), receipts)
  // The same events and chains without a receipt are refused, so it is the receipt that lets the
  // plan pass.
  expect(() => collectSourceCreates(events, chains, [])).toThrow('已有自动流水缺少原始来源凭据')
})
