/*
 * Checks two promises of the dialogs: the one opened last gets the keys and the presses, and an
 * unexpected error is told to the user instead of vanishing.
 */
import type { Locator } from '@playwright/test'
import { expect, register, test } from './household'

test('a keypad opened over the budget page lies on it: what is typed is seen, and booked by intent only', async ({
  page,
}) => {
  await register(page)
  await page.getByRole('button', { name: '预算', exact: true }).click()
  const budget = page.getByRole('dialog', { name: /预算$/ })
  const keypad = page.getByRole('dialog', { name: '记一笔' })

  await page.keyboard.press('Control+n')
  await expectInSight(keypad.getByRole('button', { name: '完成' }))
  await page.keyboard.type('88')
  await expect(keypad.getByText('88', { exact: true })).toBeVisible()
  await page.keyboard.press('Escape')
  await expectInSight(budget.getByRole('button', { name: '返回' }))
  // The keypad is closed, so this Enter must not book the 88. The sum of 12.00 at the end proves
  // it, as it would be 100.00 otherwise.
  await page.keyboard.press('Enter')

  await page.keyboard.press('Control+n')
  await page.keyboard.type('12')
  await page.keyboard.press('Enter')
  await expect(keypad).toBeHidden()
  await expectInSight(budget.getByRole('button', { name: '返回' }))
  // Goes back inside the page. One step has to close the budget, so the two keypads must have left
  // no entries of their own in the history.
  await page.evaluate(() => history.back())
  await expect(budget).toBeHidden()
  await expect(page.getByRole('list', { name: '账单明细' })).toContainText('支出: 12.00')
})

/** Nothing lies over it: a press there would reach it. */
const expectInSight = (button: Locator) => button.click({ trial: true })

test('a press that fails by a fault of ours says so', async ({ page }) => {
  await register(page)
  // Makes the storage fail for a single key and passes other reads on, so the app keeps running
  // until the press below meets the error.
  await page.evaluate(() => {
    const read = Storage.prototype.getItem
    Storage.prototype.getItem = function (key) {
      if (key === 'cq_sound_enabled') throw new TypeError('Storage is out of order')
      return read.call(this, key)
    }
  })
  await page.getByRole('button', { name: '我的' }).click()
  await expect(page.getByRole('dialog', { name: '操作失败' })).toContainText('网络或服务异常，请稍后重试')
})
