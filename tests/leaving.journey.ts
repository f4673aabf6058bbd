import type { Browser, Page } from '@playwright/test'
import {
  askServer,
  expect,
  openBook,
  openSyncCenter,
  record,
  register,
  signIn,
  test,
  waitForWorker,
} from './household'

const chip = (page: Page) => page.getByTitle('点击打开数据同步中心')
const newPage = async (browser: Browser) => (await browser.newContext()).newPage()

/** Opens a book of which the page may not have heard yet. */
async function turnTo(page: Page, bookId: string) {
  await page.evaluate((id) => {
    const user = JSON.parse(localStorage.getItem('cq_user')!)
    localStorage.setItem(`cq_active_book_${user.id}`, id)
  }, bookId)
  await page.reload()
}

const editor = (page: Page) => page.getByRole('dialog', { name: '修改账单流水' })

async function saveNotes(page: Page, notes: string) {
  await editor(page).getByLabel('备注').fill(notes)
  await editor(page).getByRole('button', { name: '保存修改' }).click()
  await expect(editor(page)).toBeHidden()
}

test('whoever is removed with entries waiting reads how many, and goes on in another book', async ({
  browser,
}) => {
  const [ming, lin] = [await newPage(browser), await newPage(browser)]
  await register(ming)
  await register(lin, '13800138001')
  const { id } = await askServer(ming, '/api/books', { name: '一家人的旅行' })
  const invitation = { default_role: 'editor', is_settlement_participant: 1, max_uses: 1, expire_days: 1 }
  const { invite_code } = await askServer(ming, `/api/books/${id}/invitations`, invitation)
  await askServer(lin, '/api/books/join', { invite_code })
  await turnTo(lin, id)
  await record(lin, { amount: '30', category: '交通', notes: '车票' })
  await expect(chip(lin)).toHaveText('已同步')

  await waitForWorker(lin)
  await lin.context().setOffline(true)
  await record(lin, { amount: '8', category: '餐饮', notes: '豆浆' })
  await record(lin, { amount: '9', category: '餐饮', notes: '油条' })
  const members = await askServer(ming, `/api/books/${id}/members`)
  const guest = members.find(({ is_me }: { is_me: boolean }) => !is_me)
  await ming.evaluate(async (path) => {
    const { token } = JSON.parse(sessionStorage.getItem('cq_cloud_session_v1')!)
    await fetch(path, { method: 'DELETE', headers: { authorization: `Bearer ${token}` } })
  }, `/api/books/${id}/members/${guest.user_id}`)
  await lin.context().setOffline(false)

  const notice = lin.getByRole('dialog', { name: '已离开账本' })
  await expect(notice).toContainText('您已不在账本「一家人的旅行」中', { timeout: 20_000 })
  await expect(notice).toContainText('最后 2 项改动没有得到云端确认')
  await notice.getByRole('button', { name: '我知道了' }).click()
  await expect(chip(lin)).toHaveText('已同步', { timeout: 20_000 })
  await expect(lin.getByRole('listitem')).toHaveCount(0)
  const centre = await openSyncCenter(lin)
  await centre.getByRole('button', { name: '已离开的账本：2 项未获云端确认' }).click()
  await expect(centre.getByRole('listitem').filter({ hasText: /^油条新增 · [\d-]+-9.00$/ })).toBeVisible()
  await lin.reload()
  await expect(chip(lin)).toHaveText('已同步')
  await expect(notice).toBeHidden()
})

test('what waits for a decision in another book is counted here, and found from here', async ({
  browser,
}) => {
  const [phone, tablet] = [await newPage(browser), await newPage(browser)]
  await register(phone)
  await record(phone, { amount: '68', category: '餐饮', notes: '火锅' })
  await expect(chip(phone)).toHaveText('已同步')
  await signIn(tablet)
  await tablet.getByRole('button', { name: '火锅', exact: true }).click()
  await waitForWorker(tablet)
  await tablet.context().setOffline(true)
  await saveNotes(tablet, '火锅和奶茶')
  await phone.getByRole('button', { name: '火锅', exact: true }).click()
  await saveNotes(phone, '和爸妈吃火锅')
  await expect(chip(phone)).toHaveText('已同步')
  await tablet.context().setOffline(false)
  await expect(chip(tablet)).toHaveText('1组待核对', { timeout: 20_000 })

  await openBook(tablet, 'JPY')
  await expect(chip(tablet)).toHaveText('1组待核对')
  await (await openSyncCenter(tablet)).getByRole('button', { name: '待核对冲突' }).click()
  const review = tablet.getByRole('dialog', { name: '核对同步冲突' })
  await expect(review).toContainText('账本「我的账本」还有改动等您决定')
  await review.getByRole('button', { name: '打开那个账本核对' }).click()
  await expect(review.getByRole('definition').getByText('火锅和奶茶', { exact: true })).toBeVisible()
})
