/*
 * Mounts the whole review page in screenshot mode over prepared answers and changes the active
 * book while a request is on its way. `open` supplies answers for a complete recognition, and a
 * test replaces one of them with a promise it settles itself. One test checks that a late
 * recognition stays hidden, the other that a late booking is still reported.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, later, signInHere, until } from '@/link/test-household'
import type { ImportBatch } from '@/protocol/picture-drafts'
import { setActiveBook } from '@/storage/active-book'
import AIReviewModal from '../AIReviewModal.vue'

// No picture is ever loaded here.
vi.mock(import('@/record/receipts/prepare-receipts'), () => ({ makeReadable: async (files) => [...files] }))

/**
 * One candidate starts ticked and one does not, which is why the confirm button counts 1 of the 2.
 */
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

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

function open(answers: Parameters<typeof answerRequests>[0] = {}) {
  const sent = answerRequests({
    'GET /api/books': [{ id: 'book-1' }, { id: 'book-2' }],
    'POST /api/v1/attachments': { items: [{ attachment_id: 'picture-1' }] },
    'POST /api/v1/ai/import-jobs': { job_id: 'job-1', batch_id: 'batch-1' },
    'GET /api/v1/ai/jobs/job-1': { job_id: 'job-1', state: 'SUCCEEDED' },
    'GET /api/v1/import-batches/batch-1': batch,
    ...answers,
  })
  // With files given at mounting, recognition starts by itself and no test has to click for it.
  const initialFiles = [new File(['picture'], 'list.png', { type: 'image/png' })]
  const screen = mount(AIReviewModal, {
    props: { modelValue: true, initialMode: 'screenshot', initialFiles },
    attachTo: document.body,
  })
  return { sent, screen, sees: (text: string) => until(() => screen.text().includes(text)) }
}

test('what another book was asked for is never shown, and its pictures are gone', async () => {
  const reading = later<object>()
  const { screen, sent, sees } = open({ 'GET /api/v1/ai/jobs/job-1': () => reading.promise })
  // The job has to be asked for before the book changes, or nothing would be on its way.
  await until(() => sent.some(({ path }) => path.endsWith('job-1')))
  setActiveBook('book-2')
  await sees('选择微信')
  reading.settle({ job_id: 'job-1', state: 'SUCCEEDED' })
  // Gives the settled answer a full turn to come through. Without it the checks below would pass
  // merely because nothing had happened yet.
  await new Promise((resolve) => setImmediate(resolve))
  expect(screen.text()).not.toContain('滴滴出行')
  // Work that was dropped is not told as a failure either.
  expect(screen.find('[role=alert]').exists()).toBe(false)
  screen.unmount()
})

test('records that were booked are told of, though the book changed meanwhile', async () => {
  const booking = later<object>()
  const { screen, sent, sees } = open({
    'POST /api/v1/import-batches/batch-1/commit': () => booking.promise,
  })
  await sees('滴滴出行')
  expect(screen.text()).toContain('没有读到金额')
  const confirm = screen
    .findAll('button')
    .find((button) => button.text().startsWith('确认批量入账 (已选 1 笔)'))!
  await confirm.trigger('click')
  // A second click while the first booking is open; the last check expects a single commit.
  await confirm.trigger('click')
  await until(() => sent.some(({ path }) => path.endsWith('commit')))
  setActiveBook('book-2')
  // Settled only after the change of book, so `saved` has to come from a task nobody waits for any
  // more.
  booking.settle({ message: '已记入 1 笔', transaction_ids: ['1'] })
  await until(() => Boolean(screen.emitted('saved')))
  expect(screen.emitted('saved')).toHaveLength(1)
  expect(sent.filter(({ path }) => path.endsWith('commit'))).toHaveLength(1)
  screen.unmount()
})
