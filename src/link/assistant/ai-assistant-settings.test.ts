import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '../test-household'
import {
  ensureAssistantSettingsSynced,
  loadAssistantSettings,
  readAssistantSettings,
  saveAssistantPrompt,
} from './ai-assistant-settings'

const PATH = '/api/v1/ai/assistant-settings'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const settingsOf = (custom_prompt: string) => ({
  custom_prompt,
  default_prompt: '你是助理',
  using_system_default: !custom_prompt,
  examples: [],
  has_model: true,
})

const keepPrompt = ({ body }: { body: { custom_prompt: string } }) => settingsOf(body.custom_prompt)
const goOffline = () => vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)

test('a prompt that was saved without a network reaches the server before the next message', async () => {
  const sent = answerRequests({ [`PUT ${PATH}`]: keepPrompt })
  const line = goOffline()
  expect(await saveAssistantPrompt('  先给结论 ')).toMatchObject({ custom_prompt: '先给结论', pending: true })
  await expect(ensureAssistantSettingsSynced()).rejects.toThrow('个人 AI 设置尚未同步')
  expect(sent).toEqual([])

  line.mockReturnValue(true)
  await ensureAssistantSettingsSynced()
  expect(readAssistantSettings()).toMatchObject({ custom_prompt: '先给结论', pending: false, revision: 2 })
  await ensureAssistantSettingsSynced()
  expect(sent).toHaveLength(1)
})

test('of two quick changes the later one stays', async () => {
  const first = later<unknown>()
  const answers = [first.promise, settingsOf('二')]
  const sent = answerRequests({ [`PUT ${PATH}`]: () => answers.shift() })
  const saved = [saveAssistantPrompt('一'), saveAssistantPrompt('二')]
  await until(() => sent.length === 1)
  first.settle(settingsOf('一'))
  expect(await Promise.all(saved)).toMatchObject([
    { custom_prompt: '二', pending: true },
    { custom_prompt: '二', pending: false },
  ])
  expect(sent.map(({ body }) => body.custom_prompt)).toEqual(['一', '二'])
})

test('a change is newer than what the server was asked before it', async () => {
  const reply = later<unknown>()
  answerRequests({ [`GET ${PATH}`]: () => reply.promise, [`PUT ${PATH}`]: refusal(500) })
  const loaded = loadAssistantSettings()
  await saveAssistantPrompt('新的')
  reply.settle(settingsOf('旧的'))
  expect(await loaded).toMatchObject({ custom_prompt: '新的', pending: true })
})

test('an answer for one person is never kept for another', async () => {
  const reply = later<unknown>()
  const sent = answerRequests({ [`PUT ${PATH}`]: () => reply.promise })
  const saved = saveAssistantPrompt('先给结论')
  await until(() => sent.length === 1)
  await signInHere({ userId: 'user-2', token: 'token-2' })
  reply.settle(settingsOf('先给结论'))
  expect((await saved).pending).toBe(true)
  expect(readAssistantSettings().custom_prompt).toBe('')
})

test.each([
  ['长'.repeat(2001), '提示词最多 2000 字'],
  ['a\0b', '提示词最多 2000 字'],
])('a prompt that the server would refuse is not kept', async (prompt, sentence) => {
  await expect(saveAssistantPrompt(prompt)).rejects.toThrow(sentence)
  expect(readAssistantSettings()).toMatchObject({ custom_prompt: '', using_system_default: true })
})
