import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { formatLocalMonth } from '@/ledger/calendar'
import { monthAfter } from '@/ledger/dates'
import {
  answerRequests,
  emptyDevice,
  later,
  refusal,
  signInHere,
  until,
  type SentRequest,
} from '@/link/test-household'
import { changeProfile } from '@/link/people/local-profile'
import type { SettlementReport } from '@/protocol/settlement'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import FamilyBillModal from './FamilyBillModal.vue'
import MemberList from './MemberList.vue'

const BOOK = '/api/books/book-1'
const MEMBERS = `GET ${BOOK}/members`
const REPORT = `GET ${BOOK}/settlement`
const SETTLE = `POST ${BOOK}/settle`

const thisMonth = formatLocalMonth()
const lastMonth = monthAfter(thisMonth, -1)

const people = { ming: '爸爸', lin: '妈妈' }

const members = Object.entries(people).map(([user_id, member_alias]) => ({
  user_id,
  member_alias,
  avatar_emoji: '👤',
  role: user_id === 'ming' ? 'owner' : 'editor',
  is_settlement_participant: 1,
  is_me: user_id === 'lin',
}))

/** 妈妈 owes 爸爸 so much. */
const debtOf = (amount: number): SettlementReport => ({
  total_expense: 2 * amount,
  participant_count: 2,
  per_capita: amount,
  is_balanced: !amount,
  members: [],
  paid_transfers: [],
  settlement_transfers: amount
    ? [
        {
          from_user_id: 'lin',
          from_name: '妈妈',
          from_emoji: '👩‍💼',
          to_user_id: 'ming',
          to_name: '爸爸',
          to_emoji: '👨‍💼',
          amount,
        },
      ]
    : [],
})

let page: VueWrapper

async function open(answers: Parameters<typeof answerRequests>[0]) {
  const sent = answerRequests({ [MEMBERS]: members, ...answers })
  page = mount(FamilyBillModal, { attachTo: document.body })
  return sent
}

const shows = (text: string) => until(() => document.body.textContent!.includes(text))

async function press(name: string) {
  const buttons = [...document.querySelectorAll('button')]
  const isNamed = (button: Element) =>
    [button.textContent!.trim(), button.getAttribute('aria-label')].includes(name)
  buttons.find(isNamed)!.click()
  await page.vm.$nextTick()
}

beforeEach(async () => {
  emptyDevice()
  await signInHere({ userId: 'lin' })
  localStorage.setItem(
    'cq_cached_books:u:lin',
    JSON.stringify([{ id: 'book-1', name: '小家', currency: 'KWD' }]),
  )
})

afterEach(() => {
  vi.restoreAllMocks()
  cancelDialog()
  page.unmount()
})

test('the members wait for what stands above them', async () => {
  const report = later<SettlementReport>()
  await open({ [REPORT]: () => report.promise })
  await shows('正在计算家庭对账差额')
  const list = page.findComponent(MemberList)
  expect(list.isVisible()).toBe(false)
  report.settle(debtOf(1))
  await until(() => list.isVisible())
})

test('a month shows its own report only, in the currency of the book', async () => {
  const slow = later<SettlementReport>()
  await open({
    [REPORT]: ({ query }: SentRequest) => (query.month === thisMonth ? debtOf(1.5) : slow.promise),
  })
  await shows('KWD 1.500')
  await press('上个月')
  expect(page.text()).toContain(`${lastMonth} 月度对账`)
  expect(page.text()).not.toContain('1.500')
  expect(page.text()).toContain('正在计算家庭对账差额')
  await press('下个月')
  slow.settle(debtOf(7))
  await shows('KWD 1.500')
  expect(page.text()).not.toContain('7.000')
})

test('what others have settled meanwhile is not offered any more', async () => {
  let debt = 1.5
  const sent = await open({
    [REPORT]: () => debtOf(debt),
    [SETTLE]: () => {
      debt = 0
      return refusal(409, { detail: '这笔差额已经结清' })
    },
  })
  await shows('一键结清')
  await press('一键结清')
  await press('确认结清')
  await until(() => globalDialog.visible)
  expect(globalDialog).toMatchObject({ title: '结清失败', message: '这笔差额已经结清' })
  expect(sent.find(({ method }) => method === 'POST')!.body).toEqual({
    month: thisMonth,
    from_user_id: 'lin',
    to_user_id: 'ming',
    amount: 1.5,
    notes: `妈妈 → 爸爸 · ${thisMonth} 家庭AA对账结清`,
  })
  await shows('本月家庭账目已全部平账结清')
  expect(document.body.textContent).not.toContain('确认结清')
})

test('a report that can not be read is no settled month', async () => {
  await open({ [REPORT]: refusal(500) })
  await shows('重新读取')
  expect(page.text()).toContain('妈妈')
  expect(page.text()).not.toContain('平账')

  answerRequests({ [REPORT]: debtOf(1.5) })
  window.dispatchEvent(new Event('online'))
  await shows('KWD 1.500')
})

test('a month to which somebody who has to join again may owe a part is not called settled', async () => {
  await open({ [REPORT]: { ...debtOf(0), awaited: [{ user_id: 'son', name: '儿子' }] } })
  await shows('儿子还没有重新加入账本')
  expect(page.text()).not.toMatch(/已平账|已全部平账结清/)
})

test('one leaves a book, and is never removed like others, also when the members could not be read', async () => {
  const figures = { ...members[1]!, name: '妈妈', emoji: '👤', net_balance: 0, status: 'SETTLED' }
  await open({ [MEMBERS]: refusal(500), [REPORT]: { ...debtOf(0), members: [figures] } })
  await until(() => page.find('[aria-expanded]').exists())
  page.get('[aria-expanded]').element.dispatchEvent(new MouseEvent('click'))
  await shows('退出')
  expect(page.text()).not.toContain('移出')
})

test('whoever has no name in the book yet is offered the nickname of this device', async () => {
  changeProfile({ nickname: '小禾妈妈' })
  const [owner, me] = members
  await open({ [MEMBERS]: [owner, { ...me, member_alias: '尾号8001' }], [REPORT]: refusal(500) })
  await shows('尾号8001')
  for (const [member, proposed] of [
    ['爸爸', '爸爸'],
    ['尾号8001', '小禾妈妈'],
  ]) {
    const row = page.findAll('[aria-expanded]').find((button) => button.text().includes(member!))!
    await row.trigger('click')
    await press('修改')
    await until(() => Boolean(document.querySelector('input')))
    expect(document.querySelector('input')!.value).toBe(proposed)
    await press('取消')
  }
})

test('once something is settled, nobody is told that they share the month otherwise', async () => {
  const figures = { ...members[1]!, name: '妈妈', emoji: '👤', net_balance: 0, status: 'SETTLED' }
  const paid = { ...debtOf(1).settlement_transfers[0]!, trans_date: '2027-02-01', trans_time: '20:15:00' }
  await open({ [REPORT]: { ...debtOf(0), members: [figures], paid_transfers: [paid] } })
  await shows('首次结清后，本月一直由妈妈平摊')
  await page.get('[aria-expanded]').trigger('click')
  expect(page.text()).toContain('本月的平摊已定')
  expect(page.text()).not.toContain('设为免平摊')
})

test('the invitation begins empty, and says when it could not be copied', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('not allowed'))
  const codes = ['FAM-AAAAAA']
  await open({
    [REPORT]: debtOf(0),
    // The second answer never comes.
    [`POST ${BOOK}/invitations`]: () => {
      const invite_code = codes.pop()
      return invite_code ? { invite_code, share_text: `来记账：${invite_code}` } : later().promise
    },
  })
  await shows('+ 邀请家人')
  await press('+ 邀请家人')
  await shows('FAM-AAAAAA')
  await press('复制邀请口令与文案')
  await until(() => globalDialog.visible)
  expect(globalDialog).toMatchObject({
    title: '没有复制',
    message: expect.stringContaining('来记账：FAM-AAAAAA'),
  })
  cancelDialog()

  await press('关闭')
  await press('+ 邀请家人')
  expect(document.body.textContent).toContain('正在生成专属邀请口令')
  expect(document.body.textContent).not.toContain('FAM-AAAAAA')
})
