/*
 * Mounts the import dialog with a simulated server and checks what the person sees and what is
 * sent. Files go in through the dialog's own input, requests are collected by answerRequests, and
 * messages are read from the shared globalDialog. Calling answerRequests again in the middle of a
 * test changes how the server answers from then on.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '@/link/test-household'
import { syncNow } from '@/link/sync/sync-engine'
import { enqueueMutation } from '@/storage/outbox'
import { cancelDialog, confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import ImportModal from './ImportModal.vue'

vi.mock('@/link/sync/sync-engine', () => ({ syncNow: vi.fn(async () => false) }))

const UPLOAD = 'POST /api/import/csv-upload'
/**
 * The counts agree with each other: 3 parsed are 2 inserted and 1 skipped.
 */
const DONE = {
  message: '导入完成',
  total_parsed: 3,
  inserted_count: 2,
  skipped_count: 1,
  total_income: '0.00',
  total_expense: '36.50',
}

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

function openCard() {
  const card = mount(ImportModal, { props: { modelValue: true } })
  const input = card.find<HTMLInputElement>('input[type=file]')
  const file = new File(['日期,金额'], '账单.csv')
  return {
    card,
    choose: (files = [file]) => {
      // A script can't put a plain array into the files of an input, so the property is redefined;
      // configurable lets a test choose more than once.
      Object.defineProperty(input.element, 'files', { value: files, configurable: true })
      return input.trigger('change')
    },
  }
}

test('what an import led to stays until the next one begins', async () => {
  const { card, choose } = openCard()
  const sent = answerRequests({ [UPLOAD]: DONE })
  await choose()
  await until(() => card.text().includes('新增入库:2 笔'))
  expect(syncNow).toHaveBeenCalled()
  expect(sent.at(-1)!.body.get('file').name).toBe('账单.csv')

  // Closing the file picker without a choice is no new import, so the former result stays.
  await choose([])
  expect(card.text()).toContain('新增入库')

  answerRequests({ [UPLOAD]: refusal(422, { detail: '第 3 行：日期无法识别' }) })
  await choose()
  await until(() => globalDialog.visible)
  expect(globalDialog).toMatchObject({ title: '导入失败', message: '第 3 行：日期无法识别' })
  // The old result is cleared before the upload starts, so a refused import leaves none behind.
  expect(card.text()).not.toContain('新增入库')
})

test('invented bills come into the book only when the person agrees', async () => {
  const { card } = openCard()
  const sent = answerRequests({ 'POST /api/import/workspace-sample': DONE })
  const answerWith = async (answer: () => void) => {
    await card.find('button.ground-button').trigger('click')
    await until(() => globalDialog.visible)
    expect(globalDialog.message).toContain('虚构')
    answer()
    await until(() => !globalDialog.visible)
  }
  await answerWith(cancelDialog)
  await answerWith(confirmDialog)
  await until(() => card.text().includes('新增入库'))
  // Cancelled first, confirmed second: a single request shows that the cancelled round sent
  // nothing.
  expect(sent).toHaveLength(1)
})

test('another file waits until the first one is in the book', async () => {
  const { card, choose } = openCard()
  const reply = later<typeof DONE>()
  const sent = answerRequests({ [UPLOAD]: () => reply.promise })
  await choose()
  // The second choice must come while the first upload is under way, so the test waits until that
  // request has gone out.
  await until(() => sent.length > 0)
  await choose()
  reply.settle(DONE)
  await until(() => card.text().includes('新增入库'))
  expect(sent).toHaveLength(1)
})

test('nothing is imported while the server lacks records of this device: it would book them twice', async () => {
  await enqueueMutation('CREATE', { id: 'noodles', type: 'EXPENSE', amount: '12', trans_date: '2026-05-01' })
  const sent = answerRequests({ [UPLOAD]: DONE })
  // The dialog is shared between tests; one left open would end the wait below at once.
  globalDialog.visible = false
  await openCard().choose()
  await until(() => globalDialog.visible)
  expect(globalDialog.message).toContain('本机还有账目没有同步')
  expect(sent).toEqual([])
})

test('what the book may have already is added with one tap, exactly those lines', async () => {
  const { card, choose } = openCard()
  answerRequests({ [UPLOAD]: { ...DONE, alike_lines: [3, 7] } })
  await choose()
  // Looked up anew each time, because the button disappears and comes back as the result changes.
  const button = () => card.findAll('button').find((one) => one.text().includes('补记这 2 笔'))
  const add = async () => {
    await until(() => Boolean(button()))
    await button()!.trigger('click')
  }
  answerRequests({ [UPLOAD]: refusal(500, {}) })
  await add()
  await until(() => globalDialog.visible)
  cancelDialog()

  const sent = answerRequests({ [UPLOAD]: DONE })
  await add()
  await until(() => !card.text().includes('补记'))
  // The same file goes up again, together with just the line numbers that were left out.
  expect(sent.map(({ body }) => [body.get('file').name, body.get('lines')])).toEqual([['账单.csv', '3,7']])
})
