/*
 * Drives the tags of categories together with the queue of their changes, against a fake server
 * and a network that can be switched. Each test starts offline on an empty device, so changes pile
 * up in localStorage until serve turns the network on and records what is sent. Signing in comes
 * before followTagChanges, because the keys of tags and queue are made of user and book. Disposing
 * the scope ends what that call has set up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import {
  answerRequests,
  emptyDevice,
  refusal,
  signInHere,
  until,
  type SentRequest,
} from '@/link/test-household'
import { createDisposables, type Disposables } from '@/platform/disposables'
import { setActiveBook } from '@/storage/active-book'
import {
  addCategoryTag,
  followTagChanges,
  getCategoryTags,
  pullCategoryTags,
  removeCategoryTag,
  resetCategoryTags,
} from './category-tags'
import { FALLBACK_QUICK_TAGS } from '@/ledger/tag-presets'
import { enqueueCategoryTagChange, flushCategoryTagQueue, readCategoryTagQueue } from './tag-queue'

let online: boolean
let scope: Disposables

beforeEach(async () => {
  online = false
  // The getter reads the variable at each access, so a plain assignment is enough to switch the
  // network.
  vi.spyOn(navigator, 'onLine', 'get').mockImplementation(() => online)
  emptyDevice()
  await signInHere()
  scope = createDisposables()
  followTagChanges(scope)
})
afterEach(() => {
  scope.dispose()
  vi.restoreAllMocks()
})

const ADD = 'POST /api/categories/tags/add'
const REMOVE = 'DELETE /api/categories/tags/remove'
const RESET = 'POST /api/categories/tags/reset-default'
const ALL = 'GET /api/categories/tags/all'

/**
 * Given answers replace the empty ones. Going online here fires no event, so nothing is sent until
 * a flush, a pull or an event asks for it.
 */
function serve(answers: Record<string, unknown> = {}) {
  online = true
  return answerRequests({ [ADD]: {}, [REMOVE]: {}, [RESET]: {}, [ALL]: {}, ...answers })
}

const waiting = () => readCategoryTagQueue().map(({ tag, remove }) => (remove ? `-${tag}` : tag))
/**
 * This singles out own tags only where the standard ones are the fallback tags, as in 我的分类.
 */
const own = (category: string) =>
  getCategoryTags(category).filter((tag) => !FALLBACK_QUICK_TAGS.includes(tag))

test('own tags come first, the newest at the front, each once', async () => {
  await addCategoryTag('餐饮', '食堂')
  await addCategoryTag(' 餐饮 ', ' ##奶茶 ')
  // Cleaning leaves nothing of this text, so changeTag returns before it queues or stores
  // anything.
  await addCategoryTag('餐饮', ' # ')
  expect(getCategoryTags('餐饮').slice(0, 4)).toEqual(['奶茶', '食堂', '早餐', '午餐'])
  expect(getCategoryTags('餐饮').filter((tag) => tag === '奶茶')).toHaveLength(1)
  expect(getCategoryTags('我的分类')).toEqual(FALLBACK_QUICK_TAGS)
})

test('what changed without a network is sent in order, of each tag only the last change', async () => {
  await addCategoryTag('旅行', '露营')
  await addCategoryTag('旅行', '徒步')
  // The earlier add of 露营 leaves the queue and its removal joins at the end, behind 徒步.
  await removeCategoryTag('旅行', '露营')
  expect(waiting()).toEqual(['徒步', '-露营'])

  const sent = serve()
  window.dispatchEvent(new Event('online'))
  await until(() => !waiting().length)
  // An add is told by its body; a removal has none and is told by its query.
  expect(sent.map(({ method, body, query }) => [method, body ?? query])).toEqual([
    ['POST', { category_name: '旅行', tag: '徒步' }],
    ['DELETE', { category_name: '旅行', tag: '露营', book_id: 'book-1' }],
  ])
})

test('what still waited when the page was closed is sent after the next start', async () => {
  await addCategoryTag('旅行', '徒步')
  serve()
  // A second call plays the next start: it flushes at once, without an online event.
  followTagChanges(scope)
  await until(() => !waiting().length)
})

test('a change refused for good lets the others pass; a busy server keeps them all waiting', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  for (const tag of ['坏的', '好的', '等等']) await addCategoryTag('我的分类', tag)
  // A 503 is no final refusal, so the flush stops at the first change and all three stay.
  serve({ [ADD]: refusal(503) })
  await flushCategoryTagQueue()
  expect(waiting()).toEqual(['坏的', '好的', '等等'])
  // 坏的 is refused for good and dropped with the one warning, 好的 is sent, and 429 leaves 等等
  // waiting.
  const answers: Record<string, unknown> = { 坏的: refusal(422), 好的: {}, 等等: refusal(429) }
  serve({ [ADD]: ({ body }: SentRequest) => answers[body.tag] })
  await flushCategoryTagQueue()
  expect(waiting()).toEqual(['等等'])
  expect(warn).toHaveBeenCalledOnce()
})

test('a reset takes the place of all that waited, and nothing old comes back before it has arrived', async () => {
  await addCategoryTag('我的分类', '旧的')
  await resetCategoryTags()
  await addCategoryTag('我的分类', '新的')
  expect(own('我的分类')).toEqual(['新的'])
  expect(readCategoryTagQueue()).toMatchObject([{ reset: true }, { tag: '新的' }])

  const former = { [ALL]: { 我的分类: ['旧的'] } }
  // The failed reset stays at the head of the queue, and while it waits the pull ignores the
  // server's 旧的.
  serve({ ...former, [RESET]: refusal(500) })
  await pullCategoryTags()
  expect(own('我的分类')).toEqual(['新的'])

  const sent = serve()
  await pullCategoryTags()
  // The pull empties the queue before it asks, so the answer can't be older than the reset.
  expect(sent.map(({ path }) => path.split('/').at(-1))).toEqual(['reset-default', 'add', 'all'])
})

test('a pull adds what other devices know, but no standard tag and none that was removed here', async () => {
  await addCategoryTag('餐饮', '食堂')
  await removeCategoryTag('餐饮', '团餐')
  // 便当 loses its hash and is added. 早餐 is standard, 团餐 has a removal waiting, 7 is no text, and 礼物
  // holds no array. 打车 is stored under meals but moves to 交通 when read.
  const answer = { 餐饮: ['#便当', '早餐', '团餐', 7, '打车'], 礼物: '鲜花' }
  serve({ [ALL]: answer, [REMOVE]: refusal(503) })
  await pullCategoryTags()
  expect(getCategoryTags('餐饮').slice(0, 3)).toEqual(['食堂', '便当', '早餐'])
  expect(getCategoryTags('餐饮')).not.toContain('团餐')
  expect(getCategoryTags('交通')[0]).toBe('打车')
})

test('each book keeps its own tags and sends them only while it is the active one', async () => {
  await addCategoryTag('我的分类', '家里')
  // Not awaited on purpose: the queue's key is settled before the book changes, so 急 waits in
  // book-1 although the call rejects.
  const change = addCategoryTag('我的分类', '急')
  setActiveBook('book-2')
  await expect(change).rejects.toThrow('账本已切换，标签已保留在原账本')
  expect(own('我的分类')).toEqual([])

  const sent = serve()
  await flushCategoryTagQueue()
  expect(sent).toEqual([])
  setActiveBook('book-1')
  await nextTick()
  // 急 was never stored among the tags; reading them applies what the queue holds.
  expect(own('我的分类')).toEqual(['急', '家里'])
  await flushCategoryTagQueue()
  expect(sent.map(({ body, query }) => [body.tag, query.book_id])).toEqual([
    ['家里', 'book-1'],
    ['急', 'book-1'],
  ])
})

test('a full queue takes only changes of what waits already, a damaged one takes none', async () => {
  const key = 'cq_pending_category_tags:u:user-1:b:book-1'
  // With 1000 waiting, a new tag finds 1000 others and is refused. Changing tag 7 finds only 999
  // and passes.
  const queue = Array.from({ length: 1000 }, (_, index) => ({
    category: 'c',
    tag: `${index}`,
    remove: false,
    token: 't',
  }))
  localStorage.setItem(key, JSON.stringify(queue))
  await expect(addCategoryTag('c', '新的')).rejects.toThrow('待同步标签过多，请联网同步后再添加')
  await enqueueCategoryTagChange('c', '7', true)
  expect(waiting().at(-1)).toBe('-7')

  // This parses, but its entry lacks the texts a change needs. Reading throws before anything is
  // written, so the damaged text survives.
  localStorage.setItem(key, '[{}]')
  await expect(addCategoryTag('c', '新的')).rejects.toThrow('待同步标签记录损坏，请保留本机数据后恢复')
  expect(localStorage.getItem(key)).toBe('[{}]')
})
