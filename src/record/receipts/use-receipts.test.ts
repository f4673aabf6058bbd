/*
 * Takes the receipts of a new record and of an edited one through the same checks, with the
 * loading of pictures replaced by a mock. Each test starts on an emptied device with someone
 * signed in, and runs its composables in an effect scope that is stopped afterwards. What counts
 * is read in three places: the record's addresses, the answer whether it may be saved, and the
 * global dialog.
 */
import { effectScope, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TransactionRow } from '@/ledger/types'
import { answerRequests, emptyDevice, later, signInHere } from '@/link/test-household'
import { withPicture } from '@/platform/load-picture'
import { setActiveBook } from '@/storage/active-book'
import { getSyncHealth } from '@/storage/delivery'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { useRecordEditor } from '../editor/use-record-editor'
import { useRecordDraft } from '../keypad/use-record-draft'
import type { useReceipts, WithReceipts } from './use-receipts'

vi.mock('@/platform/load-picture', () => ({ withPicture: vi.fn() }))

let screen: EffectScope

beforeEach(async () => {
  emptyDevice()
  cancelDialog()
  answerRequests({})
  await signInHere()
  // The reset also drops a promise that an earlier test has put in as the return value.
  vi.mocked(withPicture).mockReset().mockResolvedValue(1)
  screen = effectScope()
})
afterEach(() => screen.stop())

const photo = (name: string) =>
  new File([Uint8Array.of(0xff, 0xd8, 0xff), name], name, { type: 'image/jpeg' })

interface Writing {
  record: WithReceipts
  receipts: ReturnType<typeof useReceipts>
  mayBeSaved: () => boolean
}

const writing = {
  keypad(): Writing {
    const { draft, receipts, isReady } = useRecordDraft({ amount: 30 })
    return { record: draft, receipts, mayBeSaved: isReady }
  },
  editor(): Writing {
    const row = { id: 'lunch', book_id: 'book-1', type: 'EXPENSE', amount: 30 } as TransactionRow
    const { record, receipts, finish } = useRecordEditor(row)
    // The editor is asked by trying to finish: a falsy result means that the record may not be
    // saved yet.
    return { record, receipts, mayBeSaved: () => Boolean(finish()) }
  },
}

test.each(['keypad', 'editor'] as const)(
  'on the %s a second picture joins the first, and no record is saved without the one still on its way',
  async (place) => {
    const { record, receipts, mayBeSaved } = screen.run(writing[place])!
    await receipts.add([photo('a')])
    const [first] = record.receipts
    // While this promise is open the second add hangs midway, so areKept gives false and shows its
    // dialog.
    const decoded = later<number>()
    vi.mocked(withPicture).mockReturnValue(decoded.promise)
    const adding = receipts.add([photo('b')])
    expect(mayBeSaved()).toBe(false)
    expect(globalDialog.title).toBe('正在保存凭证')
    decoded.settle(1)
    await adding
    expect(record.receipts).toEqual([first, expect.stringContaining('book_id=book-1')])
    expect(mayBeSaved()).toBe(true)
  },
)

test('a picture is kept in no other book than its record, to which another page may have turned', async () => {
  const { record, receipts } = screen.run(writing.keypad)!
  // The draft took its book when it was made, so the add below still aims at the former one.
  setActiveBook('book-2')
  await receipts.add([photo('a')])
  expect(globalDialog.message).toContain('账号或账本已切换')
  expect([record.receipts, (await getSyncHealth()).attachmentCount]).toEqual([[], 0])
})
