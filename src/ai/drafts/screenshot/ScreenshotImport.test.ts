import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '@/link/test-household'
import type { ImportBatch } from '@/protocol/picture-drafts'
import { closeAllLayers, show } from '@/shell/navigation'
import { mountLayer } from '@/shell/test-layer'
import { setActiveBook } from '@/storage/active-book'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { clearToast, toast } from '@/ui/dialogs/toast'

// No picture is ever loaded here.
vi.mock(import('@/record/receipts/prepare-receipts'), () => ({ makeReadable: async (files) => [...files] }))

const batch: ImportBatch = {
  id: 'batch-1',
  version: 1,
  candidates: [
    {
      id: 'ride',
      state: 'NEW',
      merchant: '滴滴出行',
      occurred_at_local: '2027-01-01 09:05',
      kind: 'EXPENSE',
      amount: '18.60',
    },
    {
      id: 'lost',
      state: 'REJECTED',
      merchant: '全家便利店',
      occurred_at_local: null,
      kind: null,
      amount: null,
    },
  ],
}

let screen: VueWrapper
const sees = (text: string) => until(() => screen.text().includes(text))

beforeEach(async () => {
  emptyDevice()
  clearToast()
  await signInHere()
})
afterEach(() => {
  cancelDialog()
  closeAllLayers()
  screen.unmount()
})

async function open(answers: Parameters<typeof answerRequests>[0] = {}) {
  const sent = answerRequests({
    'GET /api/books': [{ id: 'book-1' }, { id: 'book-2' }],
    'POST /api/v1/attachments': { items: [{ attachment_id: 'picture-1' }] },
    'POST /api/v1/ai/import-jobs': { job_id: 'job-1', batch_id: 'batch-1' },
    'GET /api/v1/ai/jobs/job-1': { job_id: 'job-1', state: 'SUCCEEDED' },
    'GET /api/v1/import-batches/batch-1': batch,
    ...answers,
  })
  const initialFiles = [new File(['picture'], 'list.png', { type: 'image/png' })]
  show('aiReview', { initialMode: 'screenshot', initialFiles })
  screen = await mountLayer('aiReview')
  return (ending: string) => sent.filter(({ path }) => path.endsWith(ending))
}

/** Presses the button twice, while the server takes its time. */
async function book() {
  await sees('滴滴出行')
  const confirm = screen
    .findAll('button')
    .find((button) => button.text().startsWith('确认批量入账 (已选 1 笔)'))!
  await confirm.trigger('click')
  await confirm.trigger('click')
}

test('what another book was asked for is never shown, and its pictures are gone', async () => {
  const reading = later<object>()
  const sent = await open({ 'GET /api/v1/ai/jobs/job-1': () => reading.promise })
  await until(() => sent('job-1').length > 0)
  setActiveBook('book-2')
  await sees('选择微信')
  reading.settle({ job_id: 'job-1', state: 'SUCCEEDED' })
  await new Promise((resolve) => setImmediate(resolve))
  expect(screen.text()).not.toContain('滴滴出行')
  expect(screen.find('[role=alert]').exists()).toBe(false)
})

test('screenshots in which nothing was found are named beside what the others show', async () => {
  await open({
    'GET /api/v1/ai/jobs/job-1': { job_id: 'job-1', state: 'SUCCEEDED', error_code: '第 2 张截图里没有读到' },
  })
  await sees('滴滴出行')
  expect(screen.get('[role=alert]').text()).toContain('第 2 张')
})

test('records that were booked are told of, though the book changed meanwhile', async () => {
  const booking = later<object>()
  const sent = await open({ 'POST /api/v1/import-batches/batch-1/commit': () => booking.promise })
  await sees('没有读到金额')
  await book()
  await until(() => sent('commit').length > 0)
  setActiveBook('book-2')
  booking.settle({ message: '已记入 1 笔', transaction_ids: ['1'] })
  await until(() => toast.visible)
  expect([toast.message, sent('commit').length]).toEqual(['已记入 1 笔', 1])
})

test('whoever closes the page comes back to a batch that the server refuses, and can book it again', async () => {
  const answers = [later<unknown>(), later<unknown>()]
  const replies = [...answers]
  const sent = await open({
    'POST /api/v1/import-batches/batch-1/commit': () => replies.shift()!.promise,
  })
  await book()
  await until(() => sent('commit').length === 1)
  closeAllLayers()
  await until(() => !screen.text())
  answers[0]!.settle(refusal(409, { detail: '账户已停用' }))
  await until(() => globalDialog.visible)
  expect(globalDialog).toMatchObject({ title: '批量入账失败', message: '账户已停用' })

  await book()
  await until(() => sent('commit').length === 2)
  answers[1]!.settle({ message: '已记入 1 笔', transaction_ids: ['1'] })
  await until(() => !screen.text())
  show('aiReview', { initialMode: 'screenshot' })
  await sees('选择微信')
  expect(screen.text()).not.toContain('滴滴出行')
})
