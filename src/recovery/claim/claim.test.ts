/*
 * Plays through the claim of a recovery package: a phone records changes, is lost, and its package
 * is taken up on a new phone that talks to a real household server. Most tests follow one path:
 * record, `losePhone`, `prepareOfflineClaim`, `applyOfflineClaim`, sync, and then compare the
 * notes here with those on the server. Further devices change the server in between, to show what
 * holds a claim up. The helpers share the one device of the test environment, so the order of
 * emptying, signing in and storing the package matters. `owner` is registered anew before each
 * test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { pullDeltaChanges } from '@/link/sync/pull-changes'
import { pushEventBatch } from '@/link/sync/sync-requests'
import { adjustAccountBalance } from '@/link/assets/balance-adjustments'
import { refreshBooks, switchBook } from '@/link/books/books'
import { removeBookHere } from '@/link/books/left-book'
import { createAccount, createCategory } from '@/link/metadata/edit-entry-metadata'
import { refreshFinancialCheckpoint } from '@/link/figures/financial-projection'
import { fetchAccounts, fetchCategories } from '@/link/metadata/entry-metadata'
import {
  createTransaction,
  createTransfer,
  deleteTransaction,
  updateTransaction,
} from '@/link/records/entries'
import { saveReceiptAttachments } from '@/link/sync/receipts'
import { syncNow } from '@/link/sync/sync-engine'
import { emptyDevice, signInHere, until } from '@/link/test-household'
import { show } from '@/shell/navigation'
import { mountLayer } from '@/shell/test-layer'
import { receiptAddress } from '@/ledger/receipt-address'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { Book, TransactionRow } from '@/ledger/types'
import { acknowledgeEvents } from '@/storage/delivery'
import { captureIdentity } from '@/storage/identity'
import { listOutbox } from '@/storage/outbox'
import { toPushedEvent } from '@/storage/push-batch'
import { withSessionStore } from '@/storage/session'
import { pendingAttachments } from '@/storage/store/attachments'
import { recoverySnapshot, type StoredRecords } from '@/storage/store/stored-records'
import { listBookRows } from '@/storage/views'
import { openDatabase } from '../../../server/database/database'
import { openDevice } from '../../../server/testing/device'
import { startHouseholdHere } from '../../../server/testing/household-here'
import type { Person } from '../../../server/testing/household'
import { invite, join } from '../../../server/testing/join-book'
import { importRecoveryPackage, readRecoveryPackage } from '../package/kept-packages'
import { parseRecoveryPackage } from '../package/parse-package'
import type { RecoveryPackage } from '../package/recovery-package'
import { captureRecoverySidecars } from '../package/sidecars'
import { packPhone, takePictures } from '../test-lost-phone'
import type { WorkspaceCommand } from '../workspace/command'
import { exportWorkspacePackage } from '../workspace/export-workspace'
import { saveWorkspaceCommand } from '../workspace/save-command'
import { openRecoveryWorkspace } from '../workspace/workspace'
import { applyOfflineClaim } from './apply-claim'
import { otherBooks } from './other-books'
import { prepareOfflineClaim } from './prepare-claim'

// Two phones of one person, one after the other, and the server is real.

const household = await startHouseholdHere()

let owner: Person

beforeEach(async () => {
  takePictures()
  owner = await household.register()
  await takeNewPhone()
})

/** Somebody has signed in on an empty device, and all that the server has is there. */
async function takeNewPhone(person = owner) {
  emptyDevice()
  await signInHere({ userId: person.user.id, token: person.token, bookId: person.bookId })
  await refreshBooks()
  await Promise.all([fetchAccounts(), fetchCategories()])
  // Nothing may be left to fetch or send here, or later counts of changes would include leftovers.
  expect(await syncNow()).toBe(true)
}

/** The phone is lost. What it held comes to a new one in a file. */
async function losePhone(change: (held: StoredRecords) => void = () => {}, next = owner) {
  // Taken before the next sign-in, since the package must carry the id of whoever owned the lost
  // phone, even when `next` is somebody else.
  const { userId } = captureIdentity()
  // The waiting changes in the form in which they would be pushed. Tests compare the new outbox
  // with them, or push them as if the lost phone were back.
  const sent = listOutbox().map(toPushedEvent)
  const held = await withSessionStore(recoverySnapshot)
  // Alters the snapshot alone, so a test can pack more than was ever recorded.
  change(held)
  const { id, keep } = await packPhone(userId, held, captureRecoverySidecars(userId))
  await takeNewPhone(next)
  // Comes after the new phone is set up, because setting it up empties the device.
  await keep()
  return { id, sent }
}

/**
 * Records an expense on the first account. Whatever is in `more` replaces the defaults, as it is
 * spread last.
 */
const spend = async (notes: string, more = {}) => {
  const [account] = await fetchAccounts()
  const { id } = await createTransaction({
    type: 'EXPENSE',
    amount: '12.50',
    trans_date: '2027-01-02',
    account_id: account!.id,
    notes,
    ...more,
  })
  return id
}

/**
 * Sends and acknowledges the outbox but pulls nothing, so this device has not yet read its own
 * changes from the feed.
 */
async function sendWithoutListening() {
  const { processed_sync_ids } = await pushEventBatch(listOutbox().map(toPushedEvent))
  await acknowledgeEvents(processed_sync_ids)
}

/**
 * Sorted, so that comparisons don't depend on the order of the rows.
 */
const notesOf = (rows: { notes?: string | null }[]) => rows.map(({ notes }) => notes).sort()
const notesHere = () => notesOf(listBookRows())

/**
 * Rebuilds the rows from the feed as a further device gets it. A later change of a record replaces
 * the earlier one in the map, and a deletion leaves `undefined`, which is filtered out.
 */
async function notesOnServer() {
  const changes = await (await openDevice(owner)).pull()
  const rows = new Map(
    changes
      .filter(({ entity_type }) => entity_type === 'transaction')
      .map(({ entity_id, action, payload }) => [entity_id, action === 'DELETE' ? undefined : payload]),
  )
  return notesOf([...rows.values()].filter(Boolean))
}

test('what a lost phone never sent goes on from the next one, and once only', async () => {
  const [lunch, tea] = [await spend('午饭'), await spend('茶')]
  await syncNow()
  const snack = await spend('零食')
  await sendWithoutListening()
  await updateTransaction(snack, { notes: '瓜子' })
  // The feed tells of the record as it was first. Nobody is asked about that.
  await pullDeltaChanges()
  const [cash, bank] = await fetchAccounts()
  const [images] = await saveReceiptAttachments(
    [{ blob: new Blob(['GIF89a 票'], { type: 'image/gif' }), filename: '票.gif' }],
    captureIdentity(),
  )
  // Five changes wait from here on: the edited snack from above, the edited lunch, the deleted
  // tea, the ticket and the transfer.
  await updateTransaction(lunch, { notes: '午饭加汤' })
  await deleteTransaction(tea)
  await spend('船票', { images: JSON.stringify([images]) })
  await createTransfer({ from_account_id: cash!.id, to_account_id: bank!.id, amount: 100, remark: '存钱' })
  const { id, sent } = await losePhone()

  const report = await prepareOfflineClaim(id)
  expect(report).toMatchObject({ ready: 5, blockers: [], canResume: true, attachments: 1 })
  // The transfer is one change but two rows. So lunch, snack, ticket and both sides of the
  // transfer are kept, which makes 5, and the tea is the 1 deleted.
  expect(report).toMatchObject({ rows_kept: 5, rows_deleted: 1 })
  // Two presses are one deed.
  const receipts = await Promise.all([applyOfflineClaim(report), applyOfflineClaim(report)])
  expect(receipts.map(({ replayed }) => replayed).sort()).toEqual([false, true])
  const ids = sent.map(({ sync_id }) => sync_id).sort()
  for (const { sync_ids } of receipts) expect([...sync_ids].sort()).toEqual(ids)
  // The changes keep their ids and their order. That lets the server recognise them when the lost
  // phone sends them again.
  expect(listOutbox().map(toPushedEvent)).toEqual(sent)
  const expected = ['午饭加汤', '存钱', '存钱', '瓜子', '船票'].sort()
  expect(notesHere()).toEqual(expected)

  expect(await withSessionStore(pendingAttachments)).toHaveLength(1)
  await syncNow()
  expect(listOutbox()).toEqual([])
  expect(await notesOnServer()).toEqual(expected)
  // The lost phone turns up.
  const { processed_sync_ids } = await pushEventBatch(sent)
  // All five are acknowledged once more, yet the notes on the server stay the same.
  expect(processed_sync_ids).toHaveLength(5)
  expect(await notesOnServer()).toEqual(expected)
  expect(await prepareOfflineClaim(id)).toMatchObject({ completed: 5, ready: 0, canResume: false })
})

test('a balance correction, or what somebody else has changed since, stays behind and lets the others go', async () => {
  const lunch = await spend('午饭')
  await syncNow()
  await refreshFinancialCheckpoint()
  const [account] = await fetchAccounts()
  const pets = await createCategory({ name: '宠物', type: 'EXPENSE' })
  const card = await createAccount({ name: '饭卡', initial_balance: 50 })
  await spend('猫粮', { category_id: pets.id, account_id: card.id })
  await adjustAccountBalance(account!.id, 500)
  await updateTransaction(lunch, { notes: '两个人的午饭' })
  await spend('面')
  const { id, sent } = await losePhone()
  const other = await openDevice(owner)
  const row = listBookRows().find((entry) => entry.id === lunch)!
  // Uses the row as the server has it now, while the packaged change of the lunch was made on top
  // of an earlier state.
  await other.push(other.event('transaction', 'UPDATE', { ...row, notes: '三个人的午饭' }))

  const held = [{ action: 'CREATE' }, { entity_id: lunch }]
  // Six changes are in the package. The category, the account, the cat food and the noodles are
  // ready; the balance correction and the lunch are held.
  const report = await prepareOfflineClaim(id)
  expect(report).toMatchObject({ ready: 4, canResume: false, canLeaveOthers: true, held })
  // Some are held and the person has not agreed to leave them behind, so this report can't be
  // applied.
  await expect(applyOfflineClaim(report)).rejects.toThrow('核验结果已失效，请重新核验并确认')

  const rest = await prepareOfflineClaim(id, true)
  // Two of the four now count as completed, so 2 ready, 2 completed and 2 held still make six.
  expect(rest).toMatchObject({ ready: 2, completed: 2, blockers: [], canResume: true, held })
  await applyOfflineClaim(rest)
  expect(await syncNow()).toBe(true)
  expect((await fetchCategories()).map(({ name }) => name)).toContain('宠物')
  expect(await notesOnServer()).toEqual(['三个人的午饭', '猫粮', '面'].sort())
  // The lost phone sends its creations again. The four that went through are acknowledged and add
  // no second row.
  const { processed_sync_ids } = await pushEventBatch(sent.filter(({ action }) => action === 'CREATE'))
  expect(processed_sync_ids).toHaveLength(4)
  expect(await notesOnServer()).toEqual(['三个人的午饭', '猫粮', '面'].sort())
})

/** As if somebody had recorded and changed 250 further ones. */
function makeMoreTea({ outbox, transactions }: StoredRecords) {
  const row = transactions.find(({ notes }) => notes === '奶茶')!
  const events = outbox as OutboxEvent<'transaction'>[]
  for (let number = 1; number <= 250; number++) {
    const id = `tea-${number}`
    transactions.push({ ...row, id })
    // The first two entries stay the original pair, because the copies are added at the end. With
    // the numbers 1 and 2 for that pair, the first copy gets 3 and 4 and the next 5 and 6, so the
    // order within each record holds and no number occurs twice.
    for (const event of events.slice(0, 2)) {
      const local_seq = event.local_seq! + 2 * number
      events.push({ ...event, sync_id: crypto.randomUUID(), local_seq, payload: { ...event.payload, id } })
    }
  }
}

test('more changes than one claim takes go on in rounds, whole records first', async () => {
  await spend('茶')
  await updateTransaction(listBookRows().find(({ notes }) => notes === '茶')!.id, { notes: '奶茶' })
  const { id } = await losePhone(makeMoreTea)
  const first = await prepareOfflineClaim(id)
  // There are 251 records with 2 changes each, 502 in all. The limit of 500 takes in 250 whole
  // records and leaves the 2 changes of the last one for later.
  expect(first).toMatchObject({ ready: 500, later: 2, canResume: true })
  await applyOfflineClaim(first)
  const second = await prepareOfflineClaim(id)
  expect(second).toMatchObject({ ready: 2, later: 0, canResume: true })
  await applyOfflineClaim(second)
  expect(await syncNow()).toBe(true)
  expect((await notesOnServer()).filter((notes) => notes === '奶茶')).toHaveLength(251)
  // Every change is settled, so a third round has nothing to show and nothing to resume.
  expect(await prepareOfflineClaim(id)).toMatchObject({ items: [], later: 0, canResume: false })
})

test('a record goes on without its photo where another device has taken that', async () => {
  const lunch = await spend('午饭')
  await syncNow()
  const other = await openDevice(owner)
  // Only the address of a photo, without any bytes stored on this phone.
  const images = JSON.stringify([receiptAddress(owner.bookId, 'a'.repeat(64))])
  await other.push(other.event('transaction', 'UPDATE', { ...listBookRows()[0]!, images }))
  await syncNow()
  await updateTransaction(lunch, { notes: '午饭加汤' })
  const { id } = await losePhone()

  const report = await prepareOfflineClaim(id)
  expect(report).toMatchObject({ ready: 1, attachments: 0, canResume: true })
  await applyOfflineClaim(report)
  expect(await syncNow()).toBe(true)
  // No attachment travelled with the claim, yet the edited record still refers to the photo.
  expect(listBookRows()).toMatchObject([{ notes: '午饭加汤', images }])
})

test('what had to stay behind follows once nothing is in its way', async () => {
  const guest = await household.register()
  await join(guest, await invite(owner))
  // The guest signs in as themselves but works in the book of the owner, where the server checks
  // their rights.
  const inFamily = { ...guest, bookId: owner.bookId }
  await takeNewPhone(inFamily)
  const lunch = await spend('午饭')
  await syncNow()
  await updateTransaction(lunch, { notes: '午饭加汤' })
  await spend('茶')
  const { id } = await losePhone(undefined, inFamily)

  const database = openDatabase(household.dataFolder)
  // Changes the right directly in the server's database, without the phone being told.
  const mayEdit = (may: 0 | 1) =>
    database.run('UPDATE members SET can_edit = ? WHERE user_id = ?', may, guest.user.id)
  mayEdit(0)
  const rest = await prepareOfflineClaim(id, true)
  // Adding the tea is still allowed, and only the edit of the lunch is held for want of the right.
  expect(rest).toMatchObject({ ready: 1, held: [{ reason: '当前账号缺少该操作所需的账本权限' }] })
  await applyOfflineClaim(rest)
  mayEdit(1)
  database.close()
  const report = await prepareOfflineClaim(id)
  // The same package is checked again: the tea counts as completed, and the edit that stayed
  // behind is now ready.
  expect(report).toMatchObject({ ready: 1, completed: 1, held: [], canResume: true })
  await applyOfflineClaim(report)
  expect(await syncNow()).toBe(true)
  expect(await notesOnServer()).toEqual(['午饭加汤', '茶'])
})

test('only its owner claims a package, as they have read it, and while all is as it was', async () => {
  const lunch = await spend('午饭')
  const stranger = await household.register()
  const taken = await losePhone(undefined, stranger)
  const asked = vi.spyOn(globalThis, 'fetch')
  await expect(prepareOfflineClaim(taken.id)).rejects.toThrow('恢复材料属于其他账号，请登录原账号')
  // The refusal comes from the package alone, before any request goes to the server.
  expect(asked).not.toHaveBeenCalled()
  asked.mockRestore()

  await takeNewPhone()
  await spend('茶')
  const { id } = await losePhone()
  const altered = await prepareOfflineClaim(id)
  // A report that differs from what was prepared is no longer accepted, so what is applied is what
  // was shown.
  altered.items[0]!.amount = '1'
  await expect(applyOfflineClaim(altered)).rejects.toThrow('核验结果已失效，请重新核验并确认')

  const late = await prepareOfflineClaim(id)
  // The report itself is untouched here, and only the clock stands 121 seconds later. It is put
  // back right after, as the next reports need the real time.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 121_000)
  await expect(applyOfflineClaim(late)).rejects.toThrow('核验结果已失效，请重新核验并确认')
  vi.mocked(Date.now).mockRestore()

  const outdated = await prepareOfflineClaim(id)
  const other = await openDevice(owner)
  // The id is free on the server, since the lunch was never sent. The new record has nothing to do
  // with the packaged tea, but it changes the state on which the report was based.
  await other.push(other.event('transaction', 'CREATE', other.record({ id: lunch })))
  await expect(applyOfflineClaim(outdated)).rejects.toThrow('云端权限、流水或原请求状态在确认前已变化')

  const overtaken = await prepareOfflineClaim(id)
  // This time the change is on the device and not on the server, and it is refused with a message
  // of its own.
  await spend('刚刚记的')
  await expect(applyOfflineClaim(overtaken)).rejects.toThrow('本机账本在预览后已变化，请重新核验')
  // The refused claims have written nothing: the tea is missing here and appears only after the
  // claim below.
  expect(notesHere()).toEqual(['刚刚记的', '早餐'])

  await applyOfflineClaim(await prepareOfflineClaim(id))
  expect(notesHere()).toEqual(['刚刚记的', '早餐', '茶'])
})

test('a package of another book says where its changes belong, also when that book was left, until they are claimed', async () => {
  const guest = await household.register()
  await join(guest, await invite(owner))
  await takeNewPhone({ ...guest, bookId: owner.bookId })
  await spend('在家里记的')
  const { id } = await losePhone(undefined, guest)
  // The name is taken from the server's list, as the report should show it.
  const [book] = (await guest.get('/api/books')).body.filter((one: Book) => one.id === owner.bookId)
  const elsewhere = { id: owner.bookId, name: book.name, changes: 1 }
  const report = await prepareOfflineClaim(id)
  // The guest is in their own book, so the change made in the owner's book is no item of this
  // claim and is only pointed to.
  expect(report).toMatchObject({ items: [], canResume: false })
  expect(report.other_books).toEqual([{ ...elsewhere, is_left: false }])

  await removeBookHere(owner.bookId)
  expect((await prepareOfflineClaim(id)).other_books).toEqual([{ ...elsewhere, is_left: true }])

  // They are in it all the same.
  await refreshBooks()
  await switchBook(owner.bookId)
  await Promise.all([fetchAccounts(), fetchCategories(), syncNow()])
  // With the right book active, the same package can be claimed.
  await applyOfflineClaim(await prepareOfflineClaim(id))
  await syncNow()
  await switchBook(guest.bookId)
  expect((await prepareOfflineClaim(id)).other_books).toEqual([])
})

test('what somebody had left behind in a book is named, also when they are in it again', () => {
  const events = [{ book_id: 'trip' }, { book_id: 'trip' }]
  // One change waits in the outbox, and two lie in the archive entry of a book that was left.
  const data = { outbox_events: [{ book_id: 'home' }], recovery_archive: [{ id: 'left:1', events }] }
  const opened = { data, sidecars: [], user_key: 'lin' } as object as RecoveryPackage
  const books = [
    { id: 'home', name: '家' },
    { id: 'trip', name: '旅行' },
  ] as Book[]
  const trip = { id: 'trip', name: '旅行', changes: 2, is_left: true }
  // The second argument is the active book. Its waiting changes are not listed, as the last check
  // shows for `home`, but `trip` is listed in both cases, because its two changes come from the
  // archive.
  expect(otherBooks(opened, 'trip', books)).toEqual([
    { id: 'home', name: '家', changes: 1, is_left: false },
    trip,
  ])
  expect(otherBooks(opened, 'home', books)).toEqual([trip])
})

test('a person reads what is held up, and lets the others go first', async () => {
  const lunch = await spend('午饭')
  await syncNow()
  await updateTransaction(lunch, { notes: '午饭加汤' })
  await spend('面')
  await losePhone()
  const other = await openDevice(owner)
  // The only row that the new phone has is the lunch. Deleting it elsewhere holds up its packaged
  // edit, while the noodles can go on.
  await other.push(other.event('transaction', 'DELETE', listBookRows()[0]!))

  show('recovery')
  const screen = await mountLayer('recovery')
  const press = async (name: string) => {
    // Looks for the button again each time, because the page may have drawn it anew, and passes
    // over disabled ones. A part of the label is enough.
    const find = () =>
      screen.findAll('button').find((button) => !button.element.disabled && button.text().includes(name))
    await until(() => Boolean(find()))
    await find()!.trigger('click')
  }
  await press('条流水')
  await press('联网核验')
  await press('联网核验当前账本')
  await press('先接续其余 1 项')
  await until(() => screen.text().includes('接续后保留 1 笔流水'))
  expect(screen.text()).toContain('“午饭加汤”暂不接续，仍留在恢复包中')
  await screen.get('input[type=checkbox]').setValue(true)
  await press('确认接续账目操作')
  await until(() => screen.text().includes('已将 1 项账目操作按原请求编号接续到当前账本'))
  // The lunch is gone, as it was deleted on the server, and its held edit did not bring it back.
  expect(notesHere()).toEqual(['面'])
  screen.unmount()
})

test('what was changed on top of a package, without a login, goes on like the changes that it held', async () => {
  const [lunch, tea] = [await spend('午饭'), await spend('茶')]
  const [cash, bank] = await fetchAccounts()
  const transfer = { from_account_id: cash!.id, to_account_id: bank!.id }
  await createTransfer({ ...transfer, amount: 100, remark: '存钱' })
  await createTransfer({ ...transfer, amount: 30, remark: '转错了' })
  const other = await openDevice(owner)
  // A record without notes or time, so it is found further down by its id.
  const imported = other.record({ notes: undefined, trans_time: undefined })
  await other.push(other.event('transaction', 'CREATE', imported))
  await syncNow()
  const waiting = await spend('船票')
  const { id } = await losePhone()

  const workspace = await openRecoveryWorkspace(await readRecoveryPackage(id))
  expect(workspace.originals.filter(({ reason }) => reason)).toEqual([])
  // Saves one command on top of the package and gives back the resulting row, whose version the
  // next change of the same record must name. A creation gets a new id and names no version, and a
  // deletion carries no fields.
  const change = async (action: WorkspaceCommand['action'], notes: string, row?: TransactionRow) => {
    const fields = {
      type: row?.type ?? 'EXPENSE',
      amount: '20.5',
      trans_date: '2027-01-03',
      trans_time: '08:20:00',
      notes,
      account_id: row?.account_id ?? cash!.id,
      category_id: row?.category_id ?? null,
    }
    const saved = await saveWorkspaceCommand(workspace, {
      action,
      book_id: owner.bookId,
      row_id: row?.id ?? crypto.randomUUID(),
      ...(row && { expected_version: row.version }),
      ...(action !== 'DELETE' && { fields }),
      operation_id: crypto.randomUUID(),
    })
    return saved.row!
  }
  // Finds a packed row by id or by its notes. The notes serve for the transfers, whose ids the
  // test has not kept.
  const packed = (wanted: string) =>
    workspace.originals.find(({ row }) => row.id === wanted || row.notes === wanted)!.row

  const made = await change('CREATE', '煎饼')
  await change('UPDATE', '煎饼加蛋', made)
  // The inner change runs first, and its row is what the outer one builds on, so the lunch is
  // changed twice in a row.
  await change('UPDATE', '午饭加汤', await change('UPDATE', '午饭加菜', packed(lunch)))
  await change('UPDATE', '导入的早餐', packed(imported.id))
  await change('UPDATE', '两张船票', packed(waiting))
  await change('UPDATE', '多存一点', packed('存钱'))
  await change('DELETE', '', packed('转错了'))
  await change('DELETE', '', packed(tea))
  const { text } = await exportWorkspacePackage(workspace, { encrypted: false, guard: () => {} })
  const content = await text.text()
  const { integrity, data } = await parseRecoveryPackage(content)
  await importRecoveryPackage(content, integrity.digest)

  // On top of the new package all can be changed again.
  const next = await openRecoveryWorkspace(await readRecoveryPackage(integrity.digest))
  expect(next.originals.filter(({ reason }) => reason)).toEqual([])

  // An earlier attempt had come no further than the first change.
  await pushEventBatch(
    data.outbox_events
      .filter(({ payload }) => 'notes' in payload && payload.notes === '煎饼')
      .map(toPushedEvent),
  )
  const report = await prepareOfflineClaim(integrity.digest)
  // Nine commands were saved above, and the ticket was already waiting in the first package. That
  // makes ten changes, of which the one pushed just now is completed.
  expect(report).toMatchObject({ blockers: [], ready: 9, completed: 1, canResume: true })
  await applyOfflineClaim(report)
  expect(await syncNow()).toBe(true)
  // Changing one side of the transfer reaches both of its rows, so the new note stands twice. The
  // deleted transfer and the tea are gone.
  const expected = ['煎饼加蛋', '午饭加汤', '导入的早餐', '两张船票', '多存一点', '多存一点'].sort()
  expect(notesHere()).toEqual(expected)
  expect(await notesOnServer()).toEqual(expected)
  expect(await prepareOfflineClaim(integrity.digest)).toMatchObject({ completed: 10, ready: 0 })
})
