/*
 * Drives the whole AI settings page against pretend server replies and judges it by its text, its
 * dialogs and the requests it sends. `open` mounts the page with a set of replies and records the
 * requests in `sent`; the helpers below find controls by their visible words. Each test starts
 * signed in and unlocked, and varies `READS` where it needs other data. The last table checks
 * `rootAddress` alone, although the shared setup and teardown still run around it.
 */
import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { DEFAULT_AI_PRICING_RULES } from '@/ledger/assistant/pricing'
import { setAdminPrivilegeToken } from '@/link/login/privileges'
import { answerRequests, emptyDevice, refusal, signInHere, type SentRequest } from '@/link/test-household'
import { cancelDialog, confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { usePrivacy } from '../../privacy/use-privacy'
import { mountInConsole } from '../../test-console'
import AiPage from './AiPage.vue'
import { rootAddress } from './providers/provider-fields'

const AI = '/api/v1/admin/ai'
/**
 * Its own model is empty, so a route form has to propose one from elsewhere.
 */
const PROVIDER = {
  id: 'one',
  name: 'deep thought',
  provider_type: 'deepseek',
  base_url: 'https://models.example.com',
  model: '',
  capabilities: ['insight_narration'],
  enabled: true,
  key_version: 3,
}
/**
 * Serves both as the summary of the logs and as the base of a single call.
 */
const SUMS = { total_calls: 0, total_tokens: 0, avg_latency_ms: 0, success_rate: 100, distinct_users: 0 }
/**
 * One good reply for each read of the page. The sums agree with each other: 28,958 points at 5,000
 * per yuan are 5.7916, and less the cost of 2.8752 that leaves 2.9164.
 */
const READS = {
  [`GET ${AI}/stats`]: {
    kill_switch: false,
    points_per_cny: 5000,
    profit_margin_pct: 100,
    total_consumed_points: 28_958,
    revenue_cny: 5.7916,
    total_prompt_tokens: 1_500_000,
    total_completion_tokens: 700,
    total_calls: 412,
    cost_cny: 2.8752,
    profit_cny: 2.9164,
    recent_logs: [],
  },
  [`GET ${AI}/prompts`]: { system_prompt: 'as stored', quick_chips: [] },
  [`GET ${AI}/pricing-rules`]: { rules: DEFAULT_AI_PRICING_RULES, is_offpeak: false },
  [`GET ${AI}/providers`]: [PROVIDER],
  [`GET ${AI}/routes`]: { items: [] },
  [`GET ${AI}/usage`]: { items: [] },
  [`GET ${AI}/logs`]: { is_masked: false, items: [], total: 0, total_pages: 0, summary: SUMS },
}

let page: VueWrapper
let privacy: ReturnType<typeof usePrivacy>
let sent: SentRequest[]

async function open(answers: Parameters<typeof answerRequests>[0]) {
  sent = answerRequests(answers)
  page = mountInConsole(
    defineComponent(() => {
      privacy = usePrivacy()
      return () => h(AiPage)
    }),
  )
  // Waits until no part of the page is still loading; before that, buttons and fields may be
  // absent.
  await vi.waitFor(() => expect(page.text()).not.toContain('正在读取…'))
}

beforeEach(async () => {
  emptyDevice()
  await signInHere({ userId: 'lin' })
  // Stands for an unlocked operator. Where a test needs a locked one, it clears this before
  // `open`.
  setAdminPrivilegeToken('clear')
})

afterEach(() => {
  page.unmount()
  // The dialog state belongs to the module and not to the page, so an open question would reach
  // into the next test.
  cancelDialog()
  setAdminPrivilegeToken()
})

/**
 * Takes the first button that contains the text, so the words must be distinct enough on the page.
 */
const button = (text: string) => page.findAll('button').find((one) => one.text().includes(text))!
const press = (text: string) => button(text).trigger('click')
const field = <Kind extends HTMLInputElement | HTMLTextAreaElement>(label: string) =>
  page
    .findAll('label')
    .find((one) => one.text().includes(label))!
    .find<Kind>('input, textarea')
const tells = (title: string) => vi.waitFor(() => expect(globalDialog.title).toBe(title))
/**
 * Searched in the document rather than in `page`. Despite the `!` it gives null when no dialog is
 * open, and two tests rely on that.
 */
const dialog = () => document.querySelector('[role=dialog]')!
/**
 * Dispatches the event itself, so the browser's own validation of fields does not step in.
 */
const submit = () => dialog().querySelector('form')!.dispatchEvent(new Event('submit'))
const promptReads = () => sent.filter(({ path }) => path.endsWith('/prompts')).length
/**
 * Whatever is not a GET counts as a write, a connection test included.
 */
const writes = () => sent.filter(({ method }) => method !== 'GET')

test('whatever is pressed after a failed read, nothing is saved over what nobody has seen', async () => {
  // Turns every read into a refusal with status 500.
  await open(Object.fromEntries(Object.keys(READS).map((read) => [read, refusal(500)])))
  expect(page.text()).toContain('获取 AI 提供商失败')
  expect(page.text()).not.toContain('暂未配置')
  // Presses whatever is there, without naming it, so a button added later is covered as well.
  for (const one of page.findAll('button')) await one.trigger('click')
  for (const one of page.findAll('form')) await one.trigger('submit')
  cancelDialog()
  expect(writes()).toEqual([])
  // Only the switch works blindly, and then it blocks.
  answerRequests({
    // These replies replace the earlier ones, so the body is put into the old `sent` by hand.
    // `push` returns the new length, which is truthy, and the reply is therefore the empty object.
    [`POST ${AI}/kill-switch`]: ({ body }: SentRequest) => sent.push({ body } as never) && {},
  })
  await press('紧急一键熔断')
  await vi.waitFor(() => confirmDialog())
  await tells('操作成功')
  // With the stats unread, the page cannot know the present state; the press must ask for the
  // block and not for its opposite.
  expect(sent.at(-1)!.body).toEqual({ enabled: true, capability: null })
})

test('a call tells what it cost, without the fractions that the computer adds', async () => {
  // A sum with the usual floating-point tail. It must appear as 0.003087, and the lookahead in the
  // pattern forbids a further digit.
  const call = { ...SUMS, id: 1, capability: '', created_at: '', cost_cny: 0.0030873199999999997 }
  const stats = { ...READS[`GET ${AI}/stats`], recent_logs: [call] }
  await open({ ...READS, [`GET ${AI}/stats`]: stats })
  await vi.waitFor(() => expect(page.text()).toMatch(/¥0\.003087(?!\d)/))
})

test('a test, a switch and news from the server leave what is being typed, and a refresh replaces it', async () => {
  const tested = { ok: true, latency_ms: 286, message: '' }
  await open({ ...READS, [`POST ${AI}/providers/one/test`]: tested })
  await field('系统角色').setValue('being typed')
  await press('测速')
  await tells('连通性测试通过 ⚡')
  // Makes the page read again, which brings the count of prompt reads from one to two.
  window.dispatchEvent(new Event('online'))
  await vi.waitFor(() => expect(page.text()).toContain('286ms'))
  await vi.waitFor(() => expect(promptReads()).toBe(2))
  // The second read brought 'as stored', yet the field keeps what was typed.
  expect(field('系统角色').element.value).toBe('being typed')

  // `trigger` does nothing on a disabled button, so the press has to wait until the reads are
  // over.
  await vi.waitFor(() => expect(button('刷新大盘').attributes('disabled')).toBeUndefined())
  await press('刷新大盘')
  await vi.waitFor(() => expect(field('系统角色').element.value).toBe('as stored'))
})

test('points and margin follow each other at every key, and are saved as whole points', async () => {
  await open({ ...READS, [`POST ${AI}/rate-config`]: {} })
  const [points, margin] = [field('对应点数'), field('毛利加成')]
  await points.setValue('3000')
  // The margin is 10,000 / points − 1, in percent: 10,000 / 3,000 − 1 gives 233.3.
  expect(margin.element.value).toBe('233.3')
  await margin.setValue('')
  // An empty margin counts as 0, which leads to 10,000 points.
  expect(points.element.value).toBe('10000')
  // Less than half a point is refused with a notice, and no request goes out.
  await points.setValue('0.4')
  await press('保存规则')
  await tells('提示')
  expect(writes()).toEqual([])
  await press('2,000 点/元')
  // 10,000 / 2,000 − 1 is 4, hence 400 percent.
  expect(margin.element.value).toBe('400')
  await points.setValue('12.5')
  await press('保存规则')
  await vi.waitFor(() => expect(writes()).toHaveLength(1))
  // 12.5 is rounded up to 13 on saving, not while it is typed.
  expect(writes()[0]!.body.points_per_cny).toBe(13)
})

test('a provider is changed without its key, and a route begins with what suits it', async () => {
  const saved = [`PATCH ${AI}/providers/one`, `PUT ${AI}/routes/receipt_vision`]
  await open({ ...READS, ...Object.fromEntries(saved.map((write) => [write, PROVIDER])) })
  await press('编辑')
  const [name] = dialog().querySelectorAll<HTMLInputElement>('label input')
  // The name is shown but cannot be edited for a provider that exists.
  expect(name).toMatchObject({ value: 'deep thought', disabled: true })
  expect(dialog().textContent).not.toContain('API Key')
  submit()
  await tells('成功')
  expect(writes()[0]!.body).not.toHaveProperty('api_key')
  // The dialog must be gone first, or `submit` below could find the form of the provider again.
  await vi.waitFor(() => expect(dialog()).toBeNull())

  await page.find('[aria-label="配置模型路由：纸质小票视觉识别"]').trigger('click')
  submit()
  await tells('生效成功')
  const model = 'deepseek-v4-flash-vision-exp'
  // What the form holds when nothing was touched: the provider has no model of its own, so one
  // that suits receipts is proposed.
  const usual = { provider_id: 'one', model, priority: 100, timeout_ms: 45_000, max_attempts: 2 }
  expect(writes()[1]!.body).toEqual({ routes: [usual] })
})

test('a provider that nothing is sent to says so, and a route proposes the own model of the one that is chosen', async () => {
  // Enabled and with its own model, but named by no route.
  const idle = { ...PROVIDER, id: 'two', name: 'owl', model: 'owl-3' }
  const routes = { items: [{ capability: 'insight_narration', provider_id: 'one', model: 'x' }] }
  await open({
    ...READS,
    [`GET ${AI}/providers`]: [PROVIDER, idle, { ...idle, id: 'off', enabled: false }],
    [`GET ${AI}/routes`]: routes,
  })
  const cards = page.findAll('li').filter((one) => one.find('h3').exists())
  // The first has a route and the third is switched off; only the enabled one without a route
  // carries the notice.
  expect(cards.map((card) => card.text().includes('不会被调用'))).toEqual([false, true, false])

  await page.find('[aria-label="配置模型路由：一句话记账文本解析"]').trigger('click')
  const [provider, model] = dialog().querySelectorAll<HTMLInputElement>('select, input')
  expect(model!.value).toBe('deepseek-chat')
  // Setting the value alone tells the page nothing: the change event does, and the tick lets the
  // model field follow.
  const choose = async (id: string) => {
    provider!.value = id
    provider!.dispatchEvent(new Event('change'))
    await nextTick()
  }
  await choose('two')
  expect(model!.value).toBe('owl-3')
  model!.value = 'typed'
  model!.dispatchEvent(new Event('input'))
  await choose('one')
  // A proposal may be replaced by another, but not a model typed by hand.
  expect(model!.value).toBe('typed')
})

test('whoever is locked is asked to unlock before models are changed', async () => {
  setAdminPrivilegeToken()
  await open(READS)
  for (const text of ['新建 Provider', '编辑', '换密', '停用']) {
    // Lowered before each press, so that a true value comes from this button and not from the one
    // before.
    privacy.show2FAUnlockModal.value = false
    await press(text)
    expect(privacy.show2FAUnlockModal.value, text).toBe(true)
  }
  expect(dialog()).toBeNull()
  expect(writes()).toEqual([])
})

// One slash behind /chat/completions still lets that ending go, while with two only the slashes
// are cut. Slashes and blanks alone leave an empty root.
test.each([
  [' https://a.example/v1/chat/completions/ ', 'https://a.example/v1'],
  ['https://a.example/v1///', 'https://a.example/v1'],
  ['https://a.example/chat/completions//', 'https://a.example/chat/completions'],
  [' // ', ''],
])('the root of %s is %s', (typed, root) => {
  expect(rootAddress(typed)).toBe(root)
})
