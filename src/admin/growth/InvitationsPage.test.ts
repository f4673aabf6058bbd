import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, refusal, signInHere, type SentRequest } from '@/link/test-household'
import { mountInConsole } from '../test-console'
import InvitationsPage from './InvitationsPage.vue'

const REQUEST = 'GET /api/admin/invite-records'

/** One record a page. */
const answer = ({ query }: SentRequest) => ({
  items: [
    {
      id: query.page,
      inviter_nickname: '',
      inviter_username: '官方 mama',
      invite_code: 'ABCD',
      invitee_nickname: `guest ${query.page}`,
      invitee_username: 'guest',
      status: 'REGISTERED',
      status_label: '已完成注册',
      reward_status: '无奖励',
      created_at: '2027-01-01 08:00',
    },
  ],
  total: 3,
  page: Number(query.page),
  total_pages: 3,
  stats: { total_inviters: 9, total_registered: 3, total_invite_downloads: 1, conversion_rate: '100.0%' },
})

let page: VueWrapper
let sent: SentRequest[]

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  sent = answerRequests({ [REQUEST]: answer })
  page = mountInConsole(InvitationsPage)
  await shows('guest 1')
})
afterEach(() => page.unmount())

const shows = (text: string) => vi.waitFor(() => expect(page.text()).toContain(text))
const press = (name: string) =>
  page
    .findAll('button')
    .find((one) => one.text().includes(name))!
    .trigger('click')

test('a page that could not be read is not named as if it were shown', async () => {
  await press('下一页')
  await shows('guest 2')
  answerRequests({ [REQUEST]: refusal(500) })
  await press('下一页')
  await shows('获取邀请推广记录失败')
  expect(page.text()).toContain('第 2 页，共 3 页（共 3 条）')

  answerRequests({ [REQUEST]: answer })
  await press('重新读取')
  await shows('guest 3')
  expect(page.text()).toContain('第 3 页')
})

test('what is typed is looked for once it is sent, a state at once, and both can be taken back', async () => {
  expect(page.text()).toContain('官方直推')
  await page.find('input').setValue(' mama ')
  expect(sent).toHaveLength(1)
  await page.find('select').setValue('registered')
  await vi.waitFor(() =>
    expect(sent.at(-1)!.query).toEqual({ page: '1', search: 'mama', status: 'registered' }),
  )
  await vi.waitFor(() => expect(page.find('[aria-busy=true]').exists()).toBe(false))
  await page.find('input').setValue('papa')
  await press('下一页')
  await vi.waitFor(() => expect(sent.at(-1)!.query).toMatchObject({ page: '2', search: 'mama' }))
  await press('重置')
  await vi.waitFor(() => expect(sent.at(-1)!.query).toEqual({ page: '1' }))
})
