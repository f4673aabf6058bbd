import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '@/link/test-household'
import type { AiTextDraft } from '@/protocol/ai-drafts'
import { closeAllLayers, show } from '@/shell/navigation'
import { mountLayer } from '@/shell/test-layer'
import { setActiveBook } from '@/storage/active-book'
import { clearToast, toast } from '@/ui/dialogs/toast'
import { forget } from '@/ui/outlast'
import { handToReview } from '../../hand-over'

const DRAFTS = '/api/v1/ai/text-drafts'
const JOB = '/api/v1/ai/jobs/job-1'

const result: AiTextDraft['result'] = {
  source: 'RULE_FALLBACK',
  items: [
    {
      candidate_id: 'taxi',
      type: 'EXPENSE',
      amount: '23.50',
      occurred_at_local: '2027-01-01',
      category_id: 'way',
      account_id: 'card',
      notes: '打车',
      included: true,
      ambiguities: [],
    },
  ],
}
const draft = (details: Partial<AiTextDraft> = {}): AiTextDraft => ({
  draft_group_id: 'draft-1',
  version: 1,
  state: 'SUCCEEDED',
  result,
  ...details,
})
const waiting = draft({ state: 'QUEUED', job_id: 'job-1', result: undefined })

let screen: VueWrapper

/** The review as its host opens it, with a server that answers like this. */
async function open(answers: Parameters<typeof answerRequests>[0], sentence = '昨天打车23.5') {
  const sent = answerRequests({ 'GET /api/books': [{ id: 'book-1' }, { id: 'book-2' }], ...answers })
  if (sentence) localStorage.setItem('cq_ai_prefill', sentence)
  show('aiReview')
  screen = await mountLayer('aiReview')
  return (path: string, method = 'POST') => sent.filter((one) => one.method === method && one.path === path)
}

const sees = (text: string) => until(() => screen.text().includes(text))
const button = (name: string) => screen.findAll('button').find((one) => one.text().includes(name))
const isReady = () => !screen.get<HTMLButtonElement>('form button').element.disabled

async function press(name: string) {
  await until(() => !button(name)!.element.matches(':disabled, :disabled *'))
  await button(name)!.trigger('click')
}

async function generate() {
  await until(isReady)
  await screen.get('form').trigger('submit')
}

beforeEach(async () => {
  emptyDevice()
  clearToast()
  forget('text draft')
  await signInHere()
})
afterEach(() => {
  closeAllLayers()
  screen.unmount()
})

test('a sentence is one request, however often it is asked for, and another one is another', async () => {
  const sent = await open({ [`POST ${DRAFTS}`]: draft() })
  await sees('识别出 1 笔流水候选')
  expect(localStorage.getItem('cq_ai_prefill')).toBeNull()
  await Promise.all([generate(), generate()])
  await until(() => sent(DRAFTS).length === 2)
  await screen.get('textarea').setValue('昨天打车32.5')
  await generate()
  await until(() => sent(DRAFTS).length === 3)
  const [first, second, other] = sent(DRAFTS).map(({ headers }) => headers.get('Idempotency-Key'))
  expect(second).toBe(first)
  expect(other).not.toBe(first)
})

test('what the chat has drafted is taken from there, until the sentence is another one', async () => {
  handToReview({ sentence: '早餐8，午饭20', answerId: 'a1' })
  const sent = await open({ [`POST ${DRAFTS}`]: draft() }, '')
  await sees('识别出 1 笔流水候选')
  await generate()
  await until(() => sent(DRAFTS).length === 2)
  await screen.get('textarea').setValue('早餐8')
  await generate()
  await until(() => sent(DRAFTS).length === 3)
  expect(sent(DRAFTS).map(({ body }) => body.answer_id)).toEqual(['a1', 'a1', undefined])
})

test('a job is followed, left alone, taken up again, tried anew and cancelled', async () => {
  let job: object = { job_id: 'job-1', state: 'RUNNING' }
  const sent = await open({
    [`POST ${DRAFTS}`]: waiting,
    [`GET ${JOB}`]: () => job,
    [`POST ${JOB}/retry`]: { job_id: 'job-2', state: 'QUEUED' },
    'GET /api/v1/ai/jobs/job-2': { job_id: 'job-2', state: 'RUNNING' },
    'POST /api/v1/ai/jobs/job-2/cancel': { job_id: 'job-2', state: 'CANCELLED' },
  })
  await sees('正在解析文本')
  await press('暂停等待')
  job = { job_id: 'job-1', state: 'FAILED', error_code: '模型没有回答' }
  await press('继续查看任务')
  await sees('模型没有回答')
  await press('重试原任务')
  await until(() => sent('/api/v1/ai/jobs/job-2', 'GET').length === 1)
  await sees('正在解析文本')
  await press('取消解析任务')
  await sees('任务已取消，草稿未写入账本。')
  expect(button('继续查看任务')).toBeUndefined()

  // A cancelled job would never bring a draft: the sentence is asked anew.
  await generate()
  await until(() => sent(DRAFTS).length === 2)
  const [first, second] = sent(DRAFTS).map(({ headers }) => headers.get('Idempotency-Key'))
  expect(second).not.toBe(first)
})

test('nobody waits on a closed page, and the job is still there when it opens again', async () => {
  const reply = later<object>()
  let job: unknown = reply.promise
  const sent = await open({
    [`POST ${DRAFTS}`]: waiting,
    [`GET ${JOB}`]: () => job,
    [`GET ${DRAFTS}/draft-1`]: draft({ job_id: 'job-1' }),
  })
  await until(() => sent(JOB, 'GET').length === 1)
  await press('关闭')
  reply.settle({ job_id: 'job-1', state: 'FAILED' })
  await reply.promise
  show('aiReview')
  await sees('继续查看任务')
  expect(screen.find('[role=alert]').exists()).toBe(false)
  job = { job_id: 'job-1', state: 'SUCCEEDED' }
  await press('继续查看任务')
  await sees('识别出 1 笔流水候选')
  // The rules have helped out, and the sentence was at the model all the same.
  expect(screen.text()).not.toContain('未调用云端 AI')
})

test('another book ends the work, and all buttons live on', async () => {
  const reply = later<AiTextDraft>()
  const sent = await open({ [`POST ${DRAFTS}`]: () => reply.promise })
  await until(() => sent(DRAFTS).length === 1)
  setActiveBook('book-2')
  await until(() => screen.get('textarea').element.value === '')
  reply.settle(draft())
  await screen.get('textarea').setValue('早餐8')
  await generate()
  await until(() => sent(DRAFTS).length === 2)
  await sees('识别出 1 笔流水候选')
  const [first, second] = sent(DRAFTS).map(({ headers }) => headers.get('Idempotency-Key'))
  expect(second).not.toBe(first)
})

test('what is ticked is booked once, and the draft is gone', async () => {
  const sent = await open({
    [`POST ${DRAFTS}`]: draft(),
    [`PATCH ${DRAFTS}/draft-1`]: draft({ version: 2 }),
    [`POST ${DRAFTS}/draft-1/commit`]: { message: '已记入 1 笔', transaction_ids: ['1'] },
  })
  await sees('批量确认并入账 (1 笔)')
  await Promise.all([press('批量确认'), press('批量确认')])
  await until(() => toast.visible && screen.text() === '')
  expect(sent(`${DRAFTS}/draft-1/commit`)).toMatchObject([
    { body: { version: 2, items: [{ notes: '打车' }] } },
  ])
  show('aiReview')
  expect(button('批量确认')).toBeUndefined()
})

test('a refused commit leaves what was typed', async () => {
  await open({
    [`POST ${DRAFTS}`]: draft(),
    [`PATCH ${DRAFTS}/draft-1`]: refusal(409, { detail: '这份草稿已在别处修改' }),
  })
  await sees('打车')
  await press('打车')
  await screen.get('input[placeholder="商户/备注"]').setValue('夜里打车')
  await press('批量确认')
  await sees('这份草稿已在别处修改')
  expect(screen.text()).toContain('夜里打车')
  expect(toast.visible).toBe(false)
})

test('a late reply to a commit tells of the records and leaves newer work alone', async () => {
  const reply = later<object>()
  let next = draft()
  const sent = await open({
    [`POST ${DRAFTS}`]: () => next,
    [`PATCH ${DRAFTS}/draft-1`]: draft({ version: 2 }),
    [`POST ${DRAFTS}/draft-1/commit`]: () => reply.promise,
  })
  await sees('批量确认')
  await press('批量确认')
  await until(() => sent(`${DRAFTS}/draft-1/commit`).length === 1)
  await press('关闭')
  next = draft({ draft_group_id: 'draft-2' })
  localStorage.setItem('cq_ai_prefill', '早餐8')
  show('aiReview')
  await until(() => sent(DRAFTS).length === 2)
  await sees('批量确认')
  reply.settle({ message: '已记入 1 笔', transaction_ids: ['1'] })
  await until(() => toast.visible)
  expect(button('批量确认')).toBeDefined()
})
