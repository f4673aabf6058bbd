/*
 * Five journeys of captured payments, from their arrival to a record or to the inbox where a
 * person decides. The first two make samples on the settings page, and these wait for a
 * confirmation. The other three run in a simulated Android shell: see hands over a payment, and
 * queued tells what has not been taken yet. There the clock is fixed and the shell put in place
 * before register opens the app, and goOn moves the time, on which the rules for double payments
 * depend.
 */
import type { BrowserContext, Page } from '@playwright/test'
import { noticed, paid, putInShell, queued, see } from './android-shell'
import { duplicateTab, expect, hear, register, signIn, test, waitForWorker } from './household'

const inboxOf = (page: Page) => page.getByRole('dialog', { name: '本机动账待办' })
const records = (page: Page) => page.getByRole('list', { name: '账单明细' }).getByRole('listitem')
const waiting = (page: Page) => page.getByRole('button', { name: '查看动账待办' })
const agree = (page: Page) => page.getByRole('button', { name: '确定', exact: true }).click()
const close = (page: Page) => page.getByRole('button', { name: '我知道了' }).click()

/** Makes a payment to try the capture with, as someone does who has found the page. */
async function trySample(page: Page, name: string) {
  const settings = page.getByRole('dialog', { name: '自动采集记账' })
  // isVisible answers at once and does not wait. A second sample in a row therefore finds the page
  // open and does not load it again.
  if (!(await settings.isVisible())) await page.goto('/?modal=auto_tracking')
  await settings.getByRole('button', { name }).click()
  await close(page)
}

test('a sample waits in the inbox, and becomes a record without a network', async ({ browser }) => {
  const phone = await (await browser.newContext()).newPage()
  await register(phone)
  await trySample(phone, '微信「星巴克」')
  await phone.getByRole('button', { name: '返回' }).click()
  await waiting(phone).click()
  const inbox = inboxOf(phone)
  await expect(inbox).toContainText('这是手动生成的体验示例')
  await expect(inbox.getByRole('button', { name: '待办分类：餐饮' })).toBeVisible()
  await expect(inbox.getByRole('button', { name: '待办账户：微信' })).toBeVisible()
  // Without a network the page depends on the worker, which must be ready before the line is cut.
  await waitForWorker(phone)
  await phone.context().setOffline(true)
  await inbox.getByRole('button', { name: '确认入账' }).click()
  await expect(inbox).toBeHidden()
  await expect(records(phone)).toContainText('星巴克 (金融街店)')
  await expect(records(phone)).toContainText('-38.00')
  await phone.context().setOffline(false)

  const tablet = await (await browser.newContext()).newPage()
  await signIn(tablet)
  // The record was made offline, so the tablet has to wait until the phone has sent it.
  await expect(records(tablet)).toContainText('星巴克 (金融街店)', { timeout: 30_000 })
})

test('what was ignored can be taken back, and what was deleted stays away', async ({ page }) => {
  await register(page)
  await trySample(page, '瑞幸咖啡')
  await trySample(page, '微信退款')
  await page.getByRole('button', { name: '返回' }).click()
  await waiting(page).click()
  const inbox = inboxOf(page)
  const payments = inbox.getByRole('listitem')
  await expect(payments).toHaveCount(2)
  // Two wait at first, so one and then none is left. The click allows a single matching button, so
  // no more than one payment may be unfolded at a time.
  for (const left of [1, 0]) {
    await inbox.getByRole('button', { name: '忽略此条' }).click()
    await agree(page)
    await expect(payments).toHaveCount(left)
  }

  await inbox.getByRole('button', { name: '已忽略 2' }).click()
  // The actions of a payment appear once it is unfolded. Restoring the coffee leaves the refund,
  // which is then deleted.
  await payments.filter({ hasText: '瑞幸咖啡' }).getByRole('button', { expanded: false }).click()
  await inbox.getByRole('button', { name: '恢复待确认' }).click()
  await expect(payments).toHaveCount(1)
  await inbox.getByRole('button', { name: '删除' }).click()
  await agree(page)
  await expect(inbox).toContainText('暂无已忽略记录')

  // Each return to the page looks at everything again.
  await page.reload()
  await expect(waiting(page)).toHaveText(/动账待确认 1/)
  await waiting(page).click()
  await expect(payments).toHaveText(/瑞幸咖啡/)
  // The coffee waits again, and the deleted refund is neither waiting nor counted among the
  // ignored.
  await expect(inbox.getByRole('button', { name: '已忽略 0' })).toBeVisible()
})

/**
 * The offset is part of the text, so this is the same instant in whatever time zone the test runs.
 */
const START = Date.parse('2027-01-16T18:42:07+08:00')

/** The rules count seconds, and the pill does: while the clock stands still, it stays. */
const goOn = (phone: Pick<BrowserContext, 'clock'>, seconds: number) =>
  phone.clock.setFixedTime(START + seconds * 1000)

test('a payment that the phone has seen books itself, once', async ({ page, context }) => {
  // The clock is set on the context, so the tab that is duplicated later stands at the same
  // second.
  await goOn(context, 0)
  await putInShell(context)
  await register(page)
  const coffee = paid({ source_event_id: 'coffee', merchant: '瑞幸咖啡', amount: '19.90' })
  await see(page, coffee)
  const pill = page.getByRole('status').filter({ hasText: '自动记账成功' })
  await expect(pill).toContainText('-¥19.90')
  await pill.getByRole('button', { name: '微调分类' }).click()
  const editor = page.getByRole('dialog', { name: '修改账单流水' })
  // The category was chosen by the booking itself. The editor is cancelled, so this look changes
  // nothing.
  await expect(editor.getByRole('button', { name: '餐饮', pressed: true })).toBeVisible()
  await editor.getByRole('button', { name: '取消' }).click()
  await expect(records(page)).toContainText('瑞幸咖啡')

  // The same payment with the same source_event_id once more.
  await see(page, coffee)
  // An empty queue shows that the repeat was taken and dealt with; the count of one after the
  // reload would prove little while it was still waiting.
  await expect.poll(() => queued(page)).toEqual([])
  await page.reload()
  await expect(records(page)).toHaveCount(1)
  const twin = await duplicateTab(page, context)
  await expect(records(twin)).toHaveCount(1)
  const lunch = paid({ source_event_id: 'lunch', merchant: '兰州拉面', amount: '26.00' })
  // Both tabs get the lunch at the same time and may race to book it. With the coffee there must
  // be two records, not three.
  await Promise.all([see(page, lunch), see(twin, lunch)])
  await expect(records(page)).toHaveCount(2)

  // What the payment app says of it a moment later is no second payment.
  await goOn(context, 40)
  // The notice has another id and another merchant. The equal amount, 40 seconds later, is what
  // ties it to the lunch.
  await see(page, noticed({ source_event_id: 'notice', merchant: '微信支付', amount: '26.00' }))
  await expect.poll(() => queued(page)).toEqual([])
  await expect(records(page)).toHaveCount(2)
  await page.reload()
  // Right after the reload the app may not be listening yet, and an event sent too early is lost.
  // So the event is sent again with each attempt, and the short inner limit lets a vain one end
  // soon.
  await expect(async () => {
    await page.evaluate(() => window.dispatchEvent(new Event('automation:open-inbox')))
    await expect(inboxOf(page)).toContainText('暂无待复核动账', { timeout: 1_000 })
  }).toPass()
})

test('a payment that was taken back stays away when its notice comes', async ({ page }) => {
  await goOn(page, 0)
  await putInShell(page)
  await register(page)
  await see(page, paid({ source_event_id: 'coffee', merchant: '瑞幸咖啡', amount: '19.90' }))
  // The button belongs to the pill, which stays while the clock stands still.
  await page.getByRole('button', { name: '撤销入账' }).click()
  await hear(page, '已撤销【瑞幸咖啡】这一笔自动记账')
  await expect(records(page)).toHaveCount(0)
  await goOn(page, 1)
  // Same amount, one second later, but the record is gone. The notice is neither booked nor
  // dropped: it waits for the person, with a hint at the amount nearby.
  await see(page, noticed({ source_event_id: 'notice', merchant: '微信支付', amount: '19.90' }))
  await expect(waiting(page)).toHaveText(/动账待确认 1/)
  await waiting(page).click()
  await expect(inboxOf(page)).toContainText('附近有同金额账目')
  await expect(records(page)).toHaveCount(0)
})

test('a payment is booked where it belongs, and one of nobody is claimed', async ({ page }) => {
  await goOn(page, 0)
  await putInShell(page)
  await register(page)
  const elsewhere = { source_event_id: 'theirs', capture_book_id: 'another-book' }
  await see(page, paid({ ...elsewhere, merchant: '永辉超市', amount: '88.00' }))
  const nobodys = { source_event_id: 'nobodys', capture_user_id: '', capture_book_id: '' }
  await see(page, paid({ ...nobodys, merchant: '地铁', amount: '6.00' }))
  await waiting(page).click()
  // One claim button is expected here, that of the payment without an owner. The one for the other
  // book is not offered.
  await inboxOf(page).getByRole('button', { name: '认领到当前账本' }).click()
  await agree(page)
  await expect(records(page)).toHaveText(/地铁/)
  await expect(waiting(page)).toBeHidden()
  // The payment for another book is still queued: it was neither booked here nor thrown away.
  expect(await queued(page)).toEqual(['永辉超市'])
})
