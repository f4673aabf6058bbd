/*
 * Mounts the message page against faked answers and drives it as an operator would, by clicking,
 * typing and choosing. Before each test the device is emptied, `lin` signs in and the first list
 * has to arrive, so a test begins on page 1 of 2. Requests are judged by the record in `sent`,
 * which `list` reads as well. A test that replaces the answers therefore stores the new record
 * there if `list` or `lastQuery` has to see what comes after.
 */
import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  answerRequests,
  emptyDevice,
  later,
  refusal,
  signInHere,
  type SentRequest,
} from '@/link/test-household'
import type { PushNotificationTask } from '@/protocol/console/messages'
import { confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { mountInConsole } from '../test-console'
import MessagesPage from './MessagesPage.vue'

const ROOT = '/api/admin/push-notifications'

const task = (id: string): PushNotificationTask => ({
  id,
  title: `message ${id}`,
  content: '',
  category: 'SYSTEM',
  target_type: 'ALL',
  target_user_phone: '',
  action_url: null,
  scheduled_at: null,
  sent_at: '2027-01-09T12:20:00Z',
  status: 'SENT',
  sent_count: 8,
  error_msg: null,
  reward_type: 'NONE',
  reward_points: 5,
  reward_ai_points: 0,
  reward_expire_days: 7,
  cover_image_url: null,
})

/** Two pages, the last one with a single message, until that is deleted. */
function list({ query }: SentRequest) {
  // Read at each request: once a DELETE stands in the record, one page is left, and a question for
  // page 2 is answered with min(2, 1) = page 1.
  const total_pages = sent.some(({ method }) => method === 'DELETE') ? 1 : 2
  const page = Math.min(Number(query.page), total_pages)
  const stats = { total_tasks: 16, sent_tasks_count: 16, pending_count: 0, total_reached: 128 }
  return { is_masked: true, items: [task(`of page ${page}`)], total: 16, page, total_pages, stats }
}

let page: VueWrapper
let sent: SentRequest[] = []

beforeEach(async () => {
  emptyDevice()
  await signInHere({ userId: 'lin' })
  sent = answerRequests({ [`GET ${ROOT}`]: list })
  page = mountInConsole(MessagesPage)
  // Without this wait a test could press a button before the first answer has drawn the list.
  await shows('message of page 1')
})

afterEach(() => page.unmount())

/**
 * Looks through the whole document, because the dialogs are looked up there too and not within
 * `page`.
 */
const shows = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text))
const lastQuery = () => sent.at(-1)!.query
/**
 * A part of the text or of the label is enough, but a title has to match in full. The first hit in
 * document order wins.
 */
const find = (name: string) =>
  [...document.querySelectorAll('button')].find(
    (button) =>
      button.textContent.includes(name) || button.ariaLabel?.includes(name) || button.title === name,
  )!

/**
 * Setting `value` by script fires no event, and `v-model` listens for `input`, so the event is
 * sent by hand.
 */
function type(field: HTMLInputElement | HTMLTextAreaElement, text: string) {
  field.value = text
  field.dispatchEvent(new Event('input'))
}

/**
 * Waits for one rendering only. What depends on an answer needs `shows` or `vi.waitFor`
 * afterwards.
 */
async function press(name: string) {
  find(name).click()
  await page.vm.$nextTick()
}

test('a filter asks for what it says, and a word once it is searched for', async () => {
  const everything = { page: '1', size: '15' }
  expect(lastQuery()).toEqual(everything)
  const targets = page.find('select[aria-label=受众]')
  await targets.setValue('ALL')
  await vi.waitFor(() => expect(lastQuery()).toEqual({ ...everything, target_type: 'ALL' }))
  await page.find('input').setValue(' 账单 ')
  // Going back to the empty choice takes `target_type` out of the query, and the word typed before
  // goes along, trimmed from ' 账单 ' to '账单'.
  await targets.setValue('')
  await vi.waitFor(() => expect(lastQuery()).toEqual({ ...everything, search: '账单' }))
  await press('重置')
  await vi.waitFor(() => expect(lastQuery()).toEqual(everything))
})

test('a page that can not be read is not named, and the last page stays one that there is', async () => {
  const answers = { [`GET ${ROOT}`]: refusal(500) }
  answerRequests(answers)
  await press('下一页')
  await shows('重新读取')
  // The failed question was for page 2, yet the page still names the last one it could read.
  expect(page.text()).toContain('第 1 / 2 页')

  // The id is `of page 2`, so its spaces arrive in the path as `%20`.
  sent = answerRequests({ [`GET ${ROOT}`]: list, [`DELETE ${ROOT}/of%20page%202`]: { status: 'ok' } })
  await press('重新读取')
  await shows('message of page 2')
  await press('删除任务记录')
  expect(globalDialog.message).toBe('确定要永久删除推送记录「message of page 2」吗？')
  confirmDialog()
  // After the deletion page 2 is asked for again, but the server now has one page and answers with
  // that.
  await shows('message of page 1')
})

test('marks come around what is selected, and a picture to the end if it comes during the preview', async () => {
  await press('新建推送任务')
  const field = document.querySelector('textarea')!
  type(field, '来看看账单')
  // Characters 3 to 5 of '来看看账单' are '账单'. The marks shift them to 5 to 7, and the selection has
  // to move along.
  field.setSelectionRange(3, 5)
  await press('加粗文字 (**内容**)')
  expect(field.value).toBe('来看看**账单**')
  expect(field.value.slice(field.selectionStart, field.selectionEnd)).toBe('账单')

  // With nothing selected, a sample text is put in at the cursor, on a line of its own.
  field.setSelectionRange(0, 0)
  await press('重点引用 (> 内容)')
  expect(field.value).toBe('> 温馨提示：坚持记账，财务自由！\n来看看**账单**')

  // Holds the answer back, so that the preview can be opened while the picture is still on its
  // way.
  const uploaded = later<object>()
  answerRequests({ [`POST ${ROOT}/upload-image`]: () => uploaded.promise })
  const chooser = document.querySelector<HTMLInputElement>('[role=toolbar] input[type=file]')!
  // `files` can not be filled by assigning a plain array, so a property of the element itself
  // covers it.
  Object.defineProperty(chooser, 'files', { value: [new File(['x'], 'tea [1].png')] })
  chooser.dispatchEvent(new Event('change'))
  await press('手机端效果预览')
  uploaded.settle({ url: '/api/notifications/images/tea.png' })
  await vi.waitFor(() => expect(globalDialog.message).toBe('图片已插入到消息正文中！'))
  const shown = document.querySelector('article')!.innerHTML
  // The picture stands behind the bold words, so it went to the end. Its path has become a full
  // address in the preview, and the brackets of `tea [1].png` are gone from the text between the
  // Markdown brackets.
  expect(shown).toMatch(
    /<strong>账单<\/strong>.*<img src="http.*\/api\/notifications\/images\/tea.png" alt="tea 1.png"/,
  )
})

test('a refused message stays as it was written, also when a key would close the dialog', async () => {
  sent = answerRequests({ [`GET ${ROOT}`]: list, [`POST ${ROOT}`]: refusal(422, { detail: '预约时间无效' }) })
  await press('新建推送任务')
  const dialog = document.querySelector<HTMLElement>('[role=dialog]')!
  type(dialog.querySelector('input')!, '一月过半')
  await press('立即执行推送')
  // Found in the form itself: the text is still empty, so the words are not those of the server's
  // refusal.
  expect(globalDialog.message).toBe('请输入消息正文')
  type(dialog.querySelector('textarea')!, '来看看账单')
  await press('立即执行推送')
  await vi.waitFor(() => expect(globalDialog.message).toBe('预约时间无效'))
  confirmDialog()
  // Sent once the alert is confirmed, so that the key meets the form and not the alert above it.
  dialog.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  await page.vm.$nextTick()
  expect(dialog.querySelector('input')!.value).toBe('一月过半')
  expect(dialog.isConnected).toBe(true)

  await press('取消')
  // Opening the dialog anew starts from an empty form, so the refused title does not come back.
  await press('新建推送任务')
  expect(document.querySelector<HTMLInputElement>('[role=dialog] input')!.value).toBe('')
})
