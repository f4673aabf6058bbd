import { Failure } from '@/base/failure'
import { getUserKey } from '@/platform/app-storage'
import type { AiAssistantSettings } from '@/protocol/assistant'
import { readCopy, writeCopy } from '../copies/local-copies'
import { makingRoom } from '../copies/making-room'
import { ask } from '../requests/ask'

/** How a person wants to be answered. It is kept on the device first, and sent to the server when there is a way. */
export interface AssistantSettings extends AiAssistantSettings {
  /** The server does not know the last change yet. */
  pending?: boolean
  /** Counts the changes made on this device. */
  revision?: number
}

const UNSENT = 'AI 偏好暂未同步，请联网后重试'
const way = { patience: 8_000 }
const LONGEST_PROMPT = 2000

const NOTHING_YET: AssistantSettings = {
  custom_prompt: '',
  default_prompt: '',
  using_system_default: true,
  examples: [],
  has_model: false,
  is_paused: false,
}

const GUEST = 'guest'
const keyOf = (userKey: string) => `cq_ai_assistant_settings:u:${userKey}`

export const readAssistantSettings = () => read(getUserKey())

const read = (userKey: string): AssistantSettings => ({
  ...NOTHING_YET,
  ...(userKey === GUEST ? undefined : readCopy<AssistantSettings>(keyOf(userKey))),
})

export async function saveAssistantPrompt(prompt: string): Promise<AssistantSettings> {
  const userKey = getUserKey()
  if (userKey === GUEST) throw new Failure('请先登录后设置个人 AI 偏好')
  const custom_prompt = prompt.trim()
  if (custom_prompt.length > LONGEST_PROMPT || custom_prompt.includes('\0')) {
    throw new Failure('提示词最多 2000 字')
  }
  const stored = read(userKey)
  const revision = (stored.revision ?? 0) + 1
  const own = { ...stored, custom_prompt, using_system_default: !custom_prompt, pending: true, revision }
  makingRoom(() => localStorage.setItem(keyOf(userKey), JSON.stringify(own)))
  if (!navigator.onLine) return own

  try {
    const reply = await queueAssistantPut(userKey, custom_prompt)
    if (getUserKey() !== userKey) return own
    return keepReply(userKey, reply, revision)
  } catch {
    // It stays pending: the next message to the assistant, or the next look at the settings, sends it again.
    return getUserKey() === userKey ? read(userKey) : own
  }
}

export async function loadAssistantSettings(): Promise<AssistantSettings> {
  const userKey = getUserKey()
  const stored = read(userKey)
  if (userKey === GUEST || !navigator.onLine) return stored
  if (stored.pending) return saveAssistantPrompt(stored.custom_prompt)
  try {
    const reply = await ask('GET /api/v1/ai/assistant-settings', {}, UNSENT, way)
    if (getUserKey() !== userKey) return NOTHING_YET
    return read(userKey).pending ? read(userKey) : keepReply(userKey, reply, stored.revision ?? 0)
  } catch {
    return read(userKey)
  }
}

/** The assistant answers nobody in a way that they have just changed. */
export async function ensureAssistantSettingsSynced() {
  if (!readAssistantSettings().pending) return
  if ((await loadAssistantSettings()).pending) {
    throw new Failure('个人 AI 设置尚未同步，请联网同步后再发送；本机记账不受影响。')
  }
}

/** A change made meanwhile, here or in another tab, is newer than the reply. */
function keepReply(userKey: string, reply: AiAssistantSettings, revision: number): AssistantSettings {
  if ((read(userKey).revision ?? 0) === revision) {
    writeCopy(keyOf(userKey), { ...reply, revision, pending: false } satisfies AssistantSettings)
  }
  return read(userKey)
}

/** The last change of each person that is on its way. */
const lastSent = new Map<string, Promise<unknown>>()

/** One change after the other: the server keeps the one that arrives last. */
function queueAssistantPut(userKey: string, custom_prompt: string): Promise<AiAssistantSettings> {
  const former = lastSent.get(userKey) ?? Promise.resolve()
  const sending = former
    .catch(() => {})
    .then(() => {
      if (getUserKey() !== userKey) throw new Failure('账号已切换')
      return ask('PUT /api/v1/ai/assistant-settings', { body: { custom_prompt } }, UNSENT, way)
    })
  lastSent.set(userKey, sending)
  const forget = () => lastSent.get(userKey) === sending && lastSent.delete(userKey)
  sending.then(forget, forget)
  return sending
}
