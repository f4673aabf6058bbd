import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { setActiveBook } from '@/storage/active-book'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '../test-household'
import { createTextDraft } from './drafts'

const refuseWrite = () => {
  throw new DOMException('full', 'QuotaExceededError')
}

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

test('a sentence whose answer was lost comes again with its key, and later with a new one', async () => {
  const answers: unknown[] = [refusal(503), {}, {}]
  const sent = answerRequests({ 'POST /api/v1/ai/text-drafts': () => answers.shift() })
  await expect(createTextDraft('book-1', '早餐8')).rejects.toThrow('服务器没有回应')
  await createTextDraft('book-1', '早餐8')
  await createTextDraft('book-1', '早餐8')
  const [first, again, other] = sent.map(({ headers }) => headers.get('Idempotency-Key'))
  expect(again).toBe(first)
  expect(other).not.toBe(first)
})

test('a sentence is understood although the device has no room for its key', async () => {
  answerRequests({ 'POST /api/v1/ai/text-drafts': () => ({ version: 1 }) })
  vi.stubGlobal('localStorage', Object.create(localStorage, { setItem: { value: refuseWrite } }))
  onTestFinished(() => void vi.unstubAllGlobals())
  await expect(createTextDraft('book-1', '早餐8')).resolves.toEqual({ version: 1 })
})

test('a draft never reaches another book', async () => {
  const reply = later<object>()
  const sent = answerRequests({ 'POST /api/v1/ai/text-drafts': () => reply.promise })
  const draft = createTextDraft('book-1', '早餐8')
  await until(() => sent.length === 1)
  setActiveBook('book-2')
  reply.settle({})
  await expect(draft).rejects.toThrow('账号或账本已切换，请重新查看草稿')
})
