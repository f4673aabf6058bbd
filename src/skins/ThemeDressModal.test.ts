/*
 * Mounts the skin gallery against canned server answers and checks what a person reads and can
 * press in it. Each test opens the gallery through one helper, which answers the requests, waits
 * for the first content and hands back ways to find and press buttons by their text. The answers
 * given to the helper decide the case: a refused list, a second page that fails, a work that
 * vanishes, or a picture address from elsewhere.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { findBuiltinSkin } from '@/ledger/skins/catalogue'
import { skinRow } from '@/ledger/skins/skin-row'
import { answerRequests, emptyDevice, refusal, signInHere, until } from '@/link/test-household'
import { announce } from '@/platform/events'
import { currentSkinId } from '@/ui/skins/worn-skin'
import ThemeDressModal from './ThemeDressModal.vue'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

async function openGallery(answers: Record<string, unknown>) {
  answerRequests({ 'GET /api/points/center': { data: { points: 100 } }, ...answers })
  const page = mount(ThemeDressModal)
  onTestFinished(() => page.unmount())
  const find = (text: string) => page.findAll('button').find((button) => button.text().includes(text))
  // The answers arrive after mounting, so the tests start only once a skin and the balance of 100
  // points are both on the page.
  await until(() => Boolean(find('浅樱初雪')) && page.text().includes('100分'))
  return { page, find, press: (text: string) => find(text)!.trigger('click') }
}

test('without the list of the server, skins for everybody can be worn and others cost points', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { page, find, press } = await openGallery({ 'GET /api/skins': refusal(503) })
  expect(page.text()).not.toContain('角色定制')
  await press('浅樱初雪')
  expect(currentSkinId.value).toBe('cherry')

  expect(find('芝士奶酪')!.text()).toContain('330分')
  await press('芝士奶酪')
  expect(currentSkinId.value).toBe('cherry')
  // 330 points asked less the 100 held leaves 230, and the skin worn before stays on.
  expect(page.text()).toContain('积分不足（还差 230 积分）')
  expect(find('立即兑换并佩戴')!.attributes('disabled')).toBeDefined()
})

test('further skins that can not be read keep their button', async () => {
  const list = { data: [skinRow(findBuiltinSkin('cherry')!)], has_more: true, next_offset: 1 }
  // Offset 0 gets the first page, which promises more from offset 1. That next request is refused,
  // so the failure comes from the button and not from opening the gallery.
  const { page, find, press } = await openGallery({
    'GET /api/skins': ({ query }: { query: { offset: string } }) =>
      query.offset === '0' ? list : refusal(500),
  })
  await press('加载更多装扮')
  await until(() => page.find('[role=alert]').exists())
  expect(page.get('[role=alert]').text()).toBe('暂时无法加载更多装扮，请稍后重试')
  expect(find('加载更多装扮')).toBeDefined()
})

test('a work that was taken down leaves the open gallery with the next sync', async () => {
  const made = { ...skinRow(findBuiltinSkin('cherry')!), id: 'usr_1', name: '晚霞', category: 'community' }
  const list = { data: [skinRow(findBuiltinSkin('cherry')!), made], has_more: false, next_offset: 2 }
  const { page } = await openGallery({ 'GET /api/skins': () => list })
  expect(page.text()).toContain('晚霞')
  // The answer is a function that gives this same object each time, so the shorter list is what
  // the gallery gets when the sync makes it ask again.
  list.data.pop()
  announce('sync:completed')
  await until(() => !page.text().includes('晚霞'))
})

// A leading slash alone is not enough: browsers read two slashes, or a slash and a backslash, as
// the start of another host.
test.each([
  ['/api/skins/usr_1/preview', true],
  ['//example.com/a.png', false],
  ['/\\example.com/a.png', false],
  ['https://example.com/a.png', false],
])('the picture of a public skin comes from this server: %s', async (preview_url, isShown) => {
  const made = { ...skinRow(findBuiltinSkin('cherry')!), id: 'usr_1', name: '晚霞', category: 'community' }
  const list = [skinRow(findBuiltinSkin('cherry')!), { ...made, preview_url }]
  const { page } = await openGallery({ 'GET /api/skins': { data: list, has_more: false, next_offset: 2 } })
  const card = page.get('[aria-label="佩戴社区装扮 晚霞"]')
  expect(card.find('img').exists()).toBe(isShown)
  // A picture that fails to load must give way to the same sign as one that was never shown.
  if (isShown) await card.get('img').trigger('error')
  expect(card.text()).toContain('🎨')
})
