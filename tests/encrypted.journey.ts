/*
 * Plays a family that shares encrypted drafts over three devices: the owner's, a member's phone
 * that is later revoked, and a new phone of the same member. The owner verifies devices by the
 * fingerprints read from their screens, and each verification raises the key version by one. A
 * device has to refresh to receive the new key. The server is stopped twice, once to show that
 * drafts wait on the phone and once to search its files for the texts.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Browser, Page } from '@playwright/test'
import { askServer, expect, register, signIn, test } from './household'

test.use({ serviceWorkers: 'block' })

const area = (page: Page) => page.getByRole('dialog', { name: '家庭加密协作草稿' })
const rowOf = (page: Page, notes: string) => area(page).getByRole('listitem').filter({ hasText: notes })
const press = (page: Page, name: string) => area(page).getByRole('button', { name }).click()
const refresh = (page: Page) => press(page, '联网刷新与接收')
const reopen = async (page: Page) => {
  await press(page, '关闭加密协作')
  await page.getByRole('button', { name: '家庭加密协作草稿' }).click()
}

/**
 * A context of its own has its own storage, so the page counts as a separate device even when the
 * same member signs in on it.
 */
const newPhone = async (browser: Browser) => (await browser.newContext({ serviceWorkers: 'block' })).newPage()

/** Opens the drafts of a book as a link does. */
async function open(page: Page, bookId: string) {
  // The app keeps the active book under the id of the user, so someone has to be signed in here
  // before the page is loaded anew.
  await page.evaluate((id) => {
    const user = JSON.parse(localStorage.getItem('cq_user')!)
    localStorage.setItem(`cq_active_book_${user.id}`, id)
  }, bookId)
  await page.goto('/?modal=encrypted_collaboration')
  await expect(area(page)).toContainText('密钥版本')
}

/**
 * Takes whole amounts only, since the check appends .00 to them. It waits for the row, so the
 * draft is listed on this device when it returns, though not necessarily sent.
 */
async function write(page: Page, amount: string, notes: string) {
  await press(page, '保存共同开支草稿')
  await page.getByLabel('金额（人民币）').fill(amount)
  await page.getByLabel('分担成员').fill('爸爸，妈妈')
  await page.getByLabel('备注').fill(notes)
  await page.getByRole('button', { name: /加密保存/ }).click()
  await expect(rowOf(page, notes)).toContainText(`¥${amount}.00`)
}

/**
 * Collects the groups of four hex digits in the order of the page and joins them with spaces. It
 * needs a view that shows one fingerprint.
 */
const readAloud = async (page: Page) =>
  (
    await area(page)
      .getByText(/^[0-9a-f]{4}$/)
      .allInnerTexts()
  ).join(' ')

/**
 * Removing the first space is enough: 'a1b2 c3d4 e5f6' becomes 'a1b2c3d4 e5f6', and the first
 * eight are 'a1b2c3d4'.
 */
const firstDigits = (fingerprint: string) => fingerprint.replace(' ', '').slice(0, 8)

/** The owner types what the others read out. Each device stands under the first digits of its fingerprint. */
async function verify(owner: Page, ...fingerprints: string[]) {
  // A device that has just asked to join is listed only after a refresh.
  await refresh(owner)
  for (const fingerprint of fingerprints) {
    await rowOf(owner, firstDigits(fingerprint)).getByPlaceholder('粘贴对方完整指纹').fill(fingerprint)
  }
  await press(owner, '确认核验并轮换密钥')
}

test('a family writes drafts that its server cannot read, and a lost phone reads no new ones', async ({
  page: dad,
  browser,
  server,
}) => {
  const [mum, newOne] = [await newPhone(browser), await newPhone(browser)]
  await register(dad)
  const [{ id: bookId }] = await askServer(dad, '/api/books')
  const invitation = { default_role: 'viewer', is_settlement_participant: 1, max_uses: 1, expire_days: 1 }
  const { invite_code } = await askServer(dad, `/api/books/${bookId}/invitations`, invitation)
  await register(mum, '13800138001')
  await askServer(mum, '/api/books/join', { invite_code, member_alias: '妈妈' })

  await open(dad, bookId)
  await press(dad, '确认启用（默认仅本机）')
  await expect(area(dad)).toContainText('本机已获核验')
  await open(mum, bookId)
  await expect(area(mum)).toContainText('等待所有者核验本机指纹')
  const lost = await readAloud(mum)
  await press(dad, '核验设备与轮换密钥')
  await verify(dad, lost)
  await expect(area(dad)).toContainText('密钥版本 2')

  await refresh(mum)
  await write(mum, '600', '年夜饭定金')
  await refresh(dad)
  await expect(rowOf(dad, '年夜饭定金')).toContainText('分担成员：爸爸、妈妈')
  await write(dad, '1,306', '返乡的高铁票')
  await refresh(mum)
  // The number counts the drafts of the book: the deposit was the first, this is the second.
  await expect(rowOf(mum, '返乡的高铁票')).toContainText('已同步 · 序号 2')

  // Away from home the phone has a network, and the server is switched off.
  await server.stop()
  await write(mum, '88', '路上的年货')
  // Closing and opening again shows that the draft was stored and not merely held by the view.
  await reopen(mum)
  await expect(rowOf(mum, '路上的年货')).toContainText('保存在本机，等待同步')
  await expect(area(mum).getByRole('alert')).toBeHidden()
  await server.start()
  await press(mum, '发送本机待同步密文')
  await expect(rowOf(mum, '路上的年货')).toContainText('已同步')

  // Whoever opens the drafts on another phone silences nobody.
  await mum.context().setOffline(true)
  await write(mum, '66', '隧道里的红包')
  await signIn(newOne, '13800138001')
  await open(newOne, bookId)
  // Nothing is pressed on this phone: once the network is back, the draft has to go out by itself,
  // although the member's account is now open on another device.
  await mum.context().setOffline(false)
  await expect(rowOf(mum, '隧道里的红包')).toContainText('已同步')
  await refresh(dad)
  // Exactly one of each, so sending after an interruption must not double a draft.
  for (const notes of ['路上的年货', '隧道里的红包']) await expect(rowOf(dad, notes)).toHaveCount(1)

  const kept = await readAloud(newOne)
  await verify(dad, lost, kept)
  await expect(area(dad)).toContainText('密钥版本 3')
  await rowOf(dad, firstDigits(lost)).getByRole('button', { name: '撤销并暂停发送' }).click()
  const question = dad.getByRole('dialog', { name: '撤销这台设备？' })
  await expect(question).toContainText(`妈妈的本机加密设备（${firstDigits(lost)}）`)
  await question.getByRole('button', { name: '撤销并暂停发送' }).click()
  await expect(area(dad)).toContainText('已暂停发送，等待所有者轮换')
  await refresh(newOne)
  // After the revocation the remaining devices cannot write either, until the owner has changed
  // the key.
  await expect(area(newOne).getByRole('button', { name: '保存共同开支草稿' })).toBeDisabled()

  // The lost device is left out this time, so version 4 does not reach it.
  await verify(dad, kept)
  await expect(area(dad)).toContainText('密钥版本 4')
  await write(dad, '1,899', '给奶奶换的热水器')
  await refresh(newOne)
  await expect(rowOf(newOne, '给奶奶换的热水器')).toContainText('¥1,899.00')
  // This draft was written under version 2, before the new phone was verified, and stays closed to
  // it.
  await expect(rowOf(newOne, '年夜饭定金')).toBeHidden()
  await refresh(mum)
  await expect(area(mum)).toContainText('等待所有者核验本机指纹')
  // The revoked phone keeps what it could already read. Revoking shuts it out of later drafts
  // only.
  await expect(rowOf(mum, '年夜饭定金')).toBeVisible()
  await expect(rowOf(mum, '给奶奶换的热水器')).toBeHidden()

  await server.stop()
  const files = readdirSync(server.dataFolder).map((name) => readFileSync(join(server.dataFolder, name)))
  const isKept = (text: string) => files.some((file) => file.includes(text))
  // The member's name is stored in clear. Finding it proves that the search works, which gives the
  // misses below their meaning.
  expect(isKept('妈妈')).toBe(true)
  for (const notes of ['年夜饭定金', '返乡的高铁票', '路上的年货', '隧道里的红包', '给奶奶换的热水器'])
    expect(isKept(notes)).toBe(false)
})
