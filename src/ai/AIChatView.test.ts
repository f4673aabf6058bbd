/*
 * Plays conversations with the assistant against prepared answers, in the large chat and the small
 * one. A test hands its answers by route to `open`, types or taps, waits with `until` for the
 * screen, and then compares bubbles, input, dialogs or sent requests. `open` must come first,
 * because it sets the shared `view` that the helpers read. Answers made with `later` stay out
 * until the test settles them, which leaves time to act in between.
 */
import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  answerRequests,
  emptyDevice,
  later,
  refusal,
  signInHere,
  until,
  type SentRequest,
} from '@/link/test-household'
import { announce } from '@/platform/events'
import type { AiChatMessage } from '@/protocol/assistant'
import { closeAllLayers, show, type LayerKey } from '@/shell/navigation'
import { mountLayer } from '@/shell/test-layer'
import { setActiveBook } from '@/storage/active-book'
import { cancelDialog, confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { toast } from '@/ui/dialogs/toast'
import { findWritten } from './chat/written'

const STREAM = 'POST /api/v1/ai/chat/stream'
const SESSIONS = 'GET /api/v1/ai/chat/sessions'
const MESSAGES = 'GET /api/v1/ai/chat/messages'

let view: VueWrapper

// Dialogs and what was written live outside the mounted view, so unmounting doesn't reset them
// between tests.
beforeEach(async () => {
  emptyDevice()
  cancelDialog()
  await signInHere()
  Object.assign(findWritten(), { input: '', unanswered: undefined })
})

afterEach(() => {
  closeAllLayers()
  view.unmount()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/**
 * One server-sent event; the blank line at its end completes it. Fields in `message` replace the
 * default ones.
 */
const resultOf = (message: Partial<AiChatMessage>) =>
  new Response(
    `event: result\ndata: ${JSON.stringify({ id: 'a1', role: 'assistant', session_id: 's1', ...message })}\n\n`,
  )

const said = (id: string, role: 'user' | 'assistant', content: string) => ({ id, role, content })

/**
 * The answers of a test are spread last, so they win over the empty list of sessions.
 */
async function open(answers: Record<string, unknown>, layer: LayerKey = 'assistant') {
  const sent = answerRequests({ [SESSIONS]: [], 'GET /api/v1/ai/quota': { balance_points: 7 }, ...answers })
  show(layer)
  view = await mountLayer(layer)
  await until(() => Boolean(document.querySelector('textarea')))
  return sent
}

const input = () => view.get<HTMLTextAreaElement>('textarea')
const bubbles = () => view.findAll('p.whitespace-pre-wrap').map((bubble) => bubble.text())
const answersShown = () => view.findAll('.assistant-bubble').map((bubble) => bubble.text())
/**
 * Leaves out the reading of sessions, messages and quota, so that counts are about sent messages
 * alone.
 */
const streamed = (sent: SentRequest[]) => sent.filter(({ path }) => path.endsWith('/stream'))

async function say(text: string) {
  await input().setValue(text)
  await input().trigger('keydown', { key: 'Enter' })
}

test('a message that is sent again is the same one, and nothing typed meanwhile is lost', async () => {
  const first = later<Response>()
  // The first attempt gets the held reply, which becomes a refusal; the second one gets the
  // result.
  const replies = [first.promise, resultOf({ content: '记好了' })]
  const sent = await open({ [STREAM]: () => replies.shift() })
  await say('昨天打车23.5')
  await until(() => streamed(sent).length === 1)
  await input().setValue('还有午饭')
  first.settle(refusal(500, { detail: '歇一会儿' }))
  await until(() => globalDialog.visible)
  expect(globalDialog).toMatchObject({ title: '发送失败', message: '歇一会儿' })
  // The refused message returns to the input before the newer text, on a line of its own.
  expect(input().element.value).toBe('昨天打车23.5\n还有午饭')

  // Replaces the joined text, so that exactly the refused words are sent once more.
  await say('昨天打车23.5')
  await until(() => answersShown().includes('记好了'))
  const [failed, repeated] = streamed(sent).map(({ body }) => body.message_id)
  // The repeated message keeps its id, and the failed attempt leaves no second bubble.
  expect(repeated).toBe(failed)
  expect(bubbles()).toEqual(['昨天打车23.5'])
})

/**
 * The view stays mounted: only its layer closes and shows again. The flush lets the closing take
 * effect before the next opening.
 */
async function reopen() {
  closeAllLayers()
  await flushPromises()
  show('assistant')
  await until(() => view.find('textarea').exists())
}

test('what has no answer waits while the chat is closed, unless it had arrived', async () => {
  // The routes below read this at every request, so a later assignment changes what the server
  // knows. While it is empty there is no session either.
  let history: object[] = []
  const sent = await open({
    [SESSIONS]: () => (history.length ? [{ id: 's1', book_id: 'book-1' }] : []),
    [MESSAGES]: () => history,
    // Never settled: the message is still without an answer when the chat closes.
    [STREAM]: () => later<Response>().promise,
  })
  await say('今天午饭25')
  await until(() => streamed(sent).length === 1)
  await input().setValue('还有咖啡')
  await reopen()
  expect(input().element.value).toBe('今天午饭25\n还有咖啡')

  // The server now has the question under the id it was sent with. So it leaves the input, and
  // what was typed after it remains.
  const { message_id } = streamed(sent)[0]!.body
  history = [said(message_id, 'user', '今天午饭25'), said('a1', 'assistant', '核对')]
  await reopen()
  await until(() => answersShown().includes('核对'))
  expect(input().element.value).toBe('还有咖啡')
})

test('two quick taps on a suggestion are one, and another one waits', async () => {
  const reply = later<Response>()
  const sent = await open({ [STREAM]: () => reply.promise })
  const [first, second] = view.findAll('button.chip')
  await first!.trigger('click')
  await first!.trigger('click')
  // The first tap sends and empties nothing into the input; the second one adds neither a bubble
  // nor text.
  expect([bubbles().length, input().element.value]).toEqual([1, ''])
  // While an answer is awaited, another suggestion goes into the input. It stays unsent even after
  // the answer, as the single request below shows.
  await second!.trigger('click')
  expect(input().element.value).not.toBe('')
  reply.settle(resultOf({ content: '好' }))
  await until(() => answersShown().includes('好'))
  expect(streamed(sent)).toHaveLength(1)
})

test('an answer is seen while it is written', async () => {
  // Holds the stream open between the preview and the result, so that the half-written answer can
  // be looked at.
  const rest = later()
  const bytes = new TextEncoder()
  const growing = new ReadableStream({
    async start(stream) {
      stream.enqueue(bytes.encode('event: delta\ndata: {"preview":"一月花了"}\n\n'))
      await rest.promise
      stream.enqueue(bytes.encode('event: result\ndata: {"id":"a1","content":"一月花了 **25** 元"}\n\n'))
    },
  })
  await open({ [STREAM]: new Response(growing) })
  await say('一月花了多少')
  await until(() => answersShown().includes('一月花了'))
  expect(view.get('[aria-label=发送消息]').attributes('disabled')).toBeDefined()
  rest.settle()
  await until(() => answersShown().includes('一月花了 25 元'))
  // The result takes the place of the preview in the same bubble.
  expect(answersShown()).toHaveLength(1)
})

test('whoever left before the answer came finds it', async () => {
  const sent = await open({
    [SESSIONS]: [{ id: 's1', book_id: 'book-1' }],
    [MESSAGES]: [said('q1', 'user', '这个月花了多少')],
    // The history ends with a question, so the view asks for its answer unprompted, with the old
    // id `q1` and without a second bubble.
    [STREAM]: () => resultOf({ content: '25 元' }),
  })
  await until(() => answersShown().includes('25 元'))
  expect(streamed(sent).map(({ body }) => body)).toMatchObject([{ message_id: 'q1', session_id: 's1' }])
  expect(bubbles()).toEqual(['这个月花了多少'])
})

test('another book has its own conversation, and hears no late answer', async () => {
  const late = later<Response>()
  const sent = await open({
    [SESSIONS]: ({ query }: SentRequest) =>
      query.book_id === 'book-2' ? [{ id: 's2', book_id: 'book-2' }] : [],
    [MESSAGES]: [said('q2', 'user', '店里的账'), said('a2', 'assistant', '都在这里')],
    [STREAM]: () => late.promise,
  })
  await say('家里的账')
  await until(() => streamed(sent).length === 1)
  // Belongs to the first book: after the switch the input has to be empty.
  await input().setValue('没写完的话')
  setActiveBook('book-2')
  await until(() => bubbles().includes('店里的账'))
  late.settle(resultOf({ content: '家里的答复' }))
  await flushPromises()
  // The reply for the first book arrives after the switch. It changes nothing in the second
  // conversation and raises no dialog.
  expect([bubbles(), answersShown(), input().element.value]).toEqual([['店里的账'], ['都在这里'], ''])
  expect(globalDialog.visible).toBe(false)
})

test('what was said before the history arrives stays', async () => {
  const history = later<unknown>()
  await open({
    [SESSIONS]: [{ id: 's1', book_id: 'book-1' }],
    [MESSAGES]: () => history.promise,
    [STREAM]: () => resultOf({ content: '好' }),
  })
  await say('你好')
  // The history comes after the first message was sent, and is not drawn over it.
  history.settle([said('q0', 'user', '旧的'), said('a0', 'assistant', '旧的答复')])
  await until(() => answersShown().includes('好'))
  expect(bubbles()).toEqual(['你好'])
})

test('a draft is booked with one tap, once', async () => {
  const booked = later<unknown>()
  // Yen have no smaller unit, so both amounts are 980; the 8 yuan in the next test are 800 in
  // `amount_minor`.
  const draft = { type: 'EXPENSE', currency: 'JPY', amount: 980, amount_minor: 980, trans_date: '2027-01-01' }
  const sent = await open({
    [SESSIONS]: [{ id: 's1', book_id: 'book-1' }],
    [MESSAGES]: [{ ...said('a1', 'assistant', '核对'), card_type: 'TRANSACTION_DRAFT', card_data: draft }],
    'POST /api/v1/ai/chat/commit-card': () => booked.promise,
  })
  // Searched for at every call, as its text changes. The pattern also fits 已成功记入账本, so the button
  // is still found once it is done.
  const button = () => view.findAll('button').find((one) => /入账|记入/.test(one.text()))
  await until(() => Boolean(button()))
  expect(view.text()).toContain('¥ 980')
  await button()!.trigger('click')
  // The booking is still on its way here, so this tap must not send another request.
  await button()!.trigger('click')
  booked.settle({ transaction_id: 't1' })
  await until(() => toast.message === '交易已成功记入账本！')
  expect(button()!.text()).toBe('已成功记入账本')
  expect(sent.filter(({ path }) => path.endsWith('/commit-card')).map(({ body }) => body)).toEqual([
    { message_id: 'a1' },
  ])
})

test('what was booked in the review, or on another device, is not offered again', async () => {
  const draft = { type: 'EXPENSE', currency: 'CNY', amount: 8, amount_minor: 800, trans_date: '2027-01-01' }
  const card = {
    ...said('a1', 'assistant', '听到 2 笔'),
    card_type: 'TRANSACTION_DRAFTS',
    card_data: { sentence: '早餐8，午饭8', drafts: [draft, draft] },
  }
  let messages: object[] = [card]
  await open({ [SESSIONS]: [{ id: 's1', book_id: 'book-1' }], [MESSAGES]: () => messages })
  await until(() => view.text().includes('逐笔核对'))
  // One of the two drafts is left in the committed card, hence 1 笔已核对 below.
  messages = [{ ...card, card_status: 'COMMITTED', card_data: { ...card.card_data, drafts: [draft] } }]
  // Makes the open chat read its messages again, without being closed.
  announce('sync:completed')
  await until(() => view.text().includes('已成功记入账本'))
  expect(view.text()).toContain('1 笔已核对')
  expect(view.text()).not.toContain('逐笔核对')
})

const box = () => document.querySelector<HTMLTextAreaElement>('[aria-label="对 AI 助理说"]')!

test('in the small chat, too, what is typed after a lost message stands on a line of its own', async () => {
  const reply = later<Response>()
  const sent = await open({ [STREAM]: () => reply.promise }, 'aiChat')
  // `box` gives a plain element, not a wrapper: setting its value tells nobody, so the input event
  // has to follow.
  const type = (text: string) => {
    box().value = text
    box().dispatchEvent(new Event('input'))
  }
  type('打车23.5')
  box().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  await until(() => streamed(sent).length === 1)
  type('8元早饭')
  reply.settle(refusal(500))
  await until(() => globalDialog.visible)
  expect(box().value).toBe('打车23.5\n8元早饭')
})

/**
 * The click asks for confirmation, which is given right away. The request is still running when
 * this returns.
 */
async function clear() {
  await view.get('[title=清空当前聊天记录]').trigger('click')
  confirmDialog()
}

test('a conversation that the server did not clear stays on the screen', async () => {
  // The same conversation is cleared twice: the refused attempt must keep the bubble, the second
  // one removes it.
  const replies = [refusal(500), {}]
  await open({
    [SESSIONS]: [{ id: 's1', book_id: 'book-1' }],
    [MESSAGES]: [said('q1', 'user', '你好'), said('a1', 'assistant', '好')],
    'DELETE /api/v1/ai/chat/sessions/s1/clear': () => replies.shift(),
  })
  await until(() => bubbles().length === 1)
  await clear()
  await until(() => globalDialog.message === '清空失败，请联网后重试')
  expect(bubbles()).toEqual(['你好'])
  await clear()
  await until(() => toast.message === '对话记录已彻底清空')
  expect(bubbles()).toEqual([])
})

test('nothing looks cleared as long as the server can not be asked what there is', async () => {
  // Without the sessions it is unknown what there is to clear, so clearing has to fail and leave
  // the bubble.
  await open({ [SESSIONS]: refusal(500), [STREAM]: refusal(500) })
  await until(() => view.text().includes('之前的对话都还在'))
  await say('生日礼物 300')
  await until(() => globalDialog.visible)
  await clear()
  await until(() => globalDialog.title === '清空失败')
  expect(bubbles()).toEqual(['生日礼物 300'])
})

test('after midnight the questions are about the new month', async () => {
  // Only `Date` is faked, so timers go on running. 20:00 at +08:00 is noon in UTC: both zones
  // agree on the month.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-31T20:00:00+08:00') })
  await open({})
  await until(() => view.text().includes('请分析 2027-01 的实际收支'))
  vi.setSystemTime(new Date('2027-02-01T20:00:00+08:00'))
  // Moving the clock alone notifies nobody; the focus event lets the view notice the new month.
  window.dispatchEvent(new Event('focus'))
  await until(() => view.text().includes('请分析 2027-02 的实际收支'))
})
