/*
 * Three journeys through the lock screen: a half-typed record that survives a lock while offline,
 * the wait after too many wrong PINs, and a stored gesture that still opens the app. The first two
 * set a PIN, open a second page of the same browser context with it, and then put the first page
 * away so that the lock comes down. Pages of one context share the lock's settings, so the PIN
 * must be set before the second page is opened. The helpers look the lock up by its dialog name
 * and keep no state of their own.
 */
import type { BrowserContext, Page } from '@playwright/test'
import { expect, register, test } from './household'

const PIN = '246810'

/** Headless pages are never hidden: they are told so. */
const putAway = (page: Page) =>
  page.evaluate(() => {
    // The value changes before the event, so a listener that reads it sees hidden first and
    // visible after. Without configurable the second definition would throw, and so would the next
    // call.
    for (const state of ['hidden', 'visible']) {
      Object.defineProperty(document, 'visibilityState', { value: state, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }
  })

const lock = (page: Page) => page.getByRole('dialog', { name: '禾禾记账 · 本机锁定' })

/** Sets a PIN and gives its recovery code. */
async function setPin(page: Page) {
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '本机锁与隐私' }).click()
  await page.getByLabel('新 PIN（6–12 位数字）').fill(PIN)
  await page.getByLabel('再次输入新 PIN').fill(PIN)
  await page.getByRole('button', { name: '生成新的本机锁恢复码' }).click()
  // Seven groups of four hex digits, each with a hyphen, and an eighth without one. The code is
  // read before the dialog closes and handed to the caller, who may need it to unlock.
  const code = await page.getByText(/^([\da-f]{4}-){7}[\da-f]{4}$/).textContent()
  await page.getByText('我已把恢复码保存在应用之外').click()
  await page.getByRole('button', { name: '保存本机锁' }).click()
  await expect(page.getByRole('status').getByText('本机锁已保存')).toBeVisible()
  await page.getByRole('button', { name: '关闭', exact: true }).click()
  return code!
}

async function tryPin(page: Page, pin: string) {
  await lock(page).getByLabel('本机解锁 PIN').fill(pin)
  await lock(page).getByRole('button', { name: '解锁', exact: true }).click()
}

test('a record half typed is finished after an unlock without a network', async ({ page, context }) => {
  await register(page)
  await setPin(page)
  await page.getByRole('button', { name: '明细', exact: true }).click()
  // Opened while the network is still there. The PIN has to exist by now, as the new page is
  // expected to start locked.
  const other = await openUnlocked(context)

  await page.getByTitle('记一笔').click()
  await page.getByRole('button', { name: '6', exact: true }).click()
  const notes = page.getByPlaceholder('点击填写备注')
  await notes.pressSequentially('火')
  await context.setOffline(true)
  await putAway(page)
  await expect(lock(page)).toBeFocused()
  // The hidden page was the first one, yet its neighbour locks as well.
  await expect(lock(other)).toBeVisible()
  await expect(notes).toBeHidden()

  // The shortcut is pressed while the lock is up. Had it got through and opened a dialog, the
  // count of zero after the PIN would fail.
  await other.keyboard.press('Control+n')
  await tryPin(other, PIN)
  await expect(other.getByRole('dialog')).toHaveCount(0)

  // Nothing behind the lock hears the keyboard, and whoever types means the PIN.
  for (const key of ['Escape', 'Tab', 'Tab', 'Tab', 'Tab']) await page.keyboard.press(key)
  // The other page is open by now, but this one still asks for its own PIN.
  await expect(lock(page).getByLabel('本机解锁 PIN')).toBeFocused()
  await page.keyboard.type(PIN)
  await page.keyboard.press('Enter')
  await expect(lock(page)).toBeHidden()
  await expect(notes).toBeFocused()
  // Typed without touching the field again: 火 from before the lock and 锅 from after it make 火锅
  // only if focus, text and caret have all come back.
  await page.keyboard.type('锅')
  await page.getByRole('button', { name: '完成', exact: true }).click()
  await expect(page.getByRole('listitem')).toContainText('火锅')
})

test('after the fifth wrong PIN the next has to wait, in every page and after a reload', async ({
  page,
  context,
}) => {
  await register(page)
  const code = await setPin(page)
  const other = await openUnlocked(context)
  const now = Date.now()
  // A clock that stands still keeps the announced wait at exactly one second, however long the
  // reload and the tries take.
  await context.clock.setFixedTime(now)
  await putAway(page)
  for (let time = 0; time < 5; time++) {
    await tryPin(page, '135790')
    await expect(lock(page).getByRole('alert')).toHaveText('解锁信息不正确，请重试')
  }
  await page.reload()
  for (const waiting of [page, other]) {
    // Even the right PIN is refused now, and the other page, which took no wrong one itself,
    // refuses it too.
    await tryPin(waiting, PIN)
    await expect(lock(waiting).getByRole('alert')).toHaveText('尝试过多，请 1 秒后重试')
  }

  // Exactly the second that was announced has passed, so the next try is allowed again.
  await context.clock.setFixedTime(now + 1000)
  await lock(page).getByRole('button', { name: '使用恢复码解锁' }).click()
  // The code was shown in lower case; typed in capitals it has to count as the same.
  await lock(page).getByLabel('本机锁恢复码').fill(code.toUpperCase())
  await page.keyboard.press('Enter')
  await expect(page.getByTitle('记一笔')).toBeVisible()
})

test('a gesture of an older version still opens', async ({ page }) => {
  await register(page)
  // Stored dots count from 0, while the buttons are named from 1: 0-3-4-7 is drawn as 1, 4, 5, 8.
  await page.evaluate(() => localStorage.setItem('cq_lock_pattern', '0-3-4-7'))
  await page.reload()
  const draw = async (...dots: number[]) => {
    for (const [index, dot] of dots.entries()) {
      await lock(page)
        .getByRole('button', { name: `手势点 ${dot}` })
        .hover()
      // The button goes down once the pointer is on the first dot. The later hovers then drag
      // across the others, and the release ends the gesture.
      if (!index) await page.mouse.down()
    }
    await page.mouse.up()
  }
  // Three dots are no gesture, and a dot that is passed again counts once.
  await draw(1, 4, 5)
  // The second 1 is dropped, which leaves 1, 4, 5, 8 and so the stored 0-3-4-7.
  await draw(1, 4, 1, 5, 8)
  await expect(page.getByTitle('记一笔')).toBeVisible()
  expect(await page.evaluate(() => localStorage.getItem('cq_lock_pattern'))).toBeNull()
})

/** A second page of the same browser, opened with the PIN. */
async function openUnlocked(context: BrowserContext) {
  const page = await context.newPage()
  await page.goto('/')
  await tryPin(page, PIN)
  await expect(lock(page)).toBeHidden()
  return page
}
