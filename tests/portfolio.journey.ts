/*
 * Follows an investment holding through entry, further purchase and partial redemption, checking
 * the figures after each step, and then checks the contrast of a button under reduced colour
 * support. Both tests begin by registering and setting the vault's code through openNewVault. In
 * the first, one purchase reaches the server but its answer is cut off, so pressing the button
 * again must not book the money twice. The amounts build on each other, so changing one input
 * shifts the later expectations.
 */
import type { Page } from '@playwright/test'
import { expect, hear, register, test } from './household'

// Behind the worker, requests could be neither seen nor stopped here.
test.use({ serviceWorkers: 'block' })

async function openNewVault(page: Page) {
  await page.getByRole('button', { name: '资产', exact: true }).click()
  await page.getByRole('button', { name: /投资私密金库/ }).click()
  const keypad = page.getByRole('dialog', { name: /密码|安全验证/ })
  // The code is asked for twice on the same keypad. Waiting for the prompt keeps the second four
  // digits from being typed into the first round.
  for (const prompt of ['请设置 4 位金库独立密码', '请再次输入以确认密码']) {
    await expect(keypad.getByText(prompt, { exact: true })).toBeVisible()
    for (const digit of '1234') await keypad.getByRole('button', { name: digit, exact: true }).click()
  }
}

async function refuse(page: Page, sentence: string) {
  await expect(page.getByText(sentence).last()).toBeVisible()
  await page.getByRole('button', { name: '我知道了' }).click()
}

test('a holding is bought, topped up and redeemed, and a lost answer buys nothing twice', async ({
  page,
}) => {
  await register(page)
  await openNewVault(page)

  await page.getByRole('button', { name: '录入第一笔持仓' }).click()
  const entry = page.getByRole('dialog', { name: '录入投资理财标的' })
  await entry.getByRole('button', { name: '稳健银行理财' }).click()
  await entry.getByLabel('理财代码 / 简称 / 拼音').fill('招赢')
  await entry.getByRole('button', { name: /招赢天天盈1号/ }).click()
  await entry.getByLabel('当前持仓市值/份额').fill('10,000')
  await entry.getByLabel('持仓成本 (本金)').fill('9800')
  // 9,800 of cost over 10,000 units gives 0.98 for one.
  await expect(entry.getByLabel('折算成本单价')).toHaveValue('0.98')
  await entry.getByRole('button', { name: '确认录入' }).click()
  await hear(page, '录入成功！')

  const card = page.getByRole('article')
  // The gain is 10,000 − 9,800 = 200, and 200 / 9,800 is 2.04%.
  await expect(card).toContainText('+¥ 200.00 (+2.04%)')
  await card.getByRole('button', { name: '我的持仓' }).click()
  const holding = page.getByRole('dialog', { name: '我的持仓' })

  // The server books it, and the device never hears of that.
  await page.route(
    '**/topup*',
    async (route) => {
      // fetch lets the request through to the server, and abort then makes it fail for the page.
      // With times set to 1, the next attempt passes untouched.
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await holding.getByRole('button', { name: '追加购买' }).click()
  const purchase = page.getByRole('dialog', { name: '追加申购理财' })
  // A comma in the wrong place is refused instead of being read as 100, while 1,000 below is
  // accepted.
  await purchase.getByLabel('追加金额').fill('1,00')
  await purchase.getByRole('button', { name: '确认申购' }).click()
  await refuse(page, '请输入合法的追加申购金额')
  await purchase.getByLabel('追加金额').fill('1,000')
  await purchase.getByRole('button', { name: '确认申购' }).click()
  await refuse(page, '网络连接异常')
  // This repeats the purchase the server has already taken. The holding must come to 11,000 and
  // not 12,000.
  await purchase.getByRole('button', { name: '确认申购' }).click()
  await hear(page, '追加申购成功')
  await expect(holding.getByText('11,000.00 份').first()).toBeVisible()

  await holding.getByRole('button', { name: '赎回' }).click()
  const sale = page.getByRole('dialog', { name: '活期理财赎回' })
  await sale.getByLabel('赎回份额').fill('12000')
  await sale.getByRole('button', { name: '确认赎回' }).click()
  await refuse(page, '赎回份额不能超过持有份额')
  await sale.getByLabel('赎回份额').fill('5500')
  await sale.getByRole('button', { name: '确认赎回' }).click()
  await hear(page, '赎回成功')
  // Cost is now 9,800 + 1,000 = 10,800 against a value of 11,000. Selling half leaves 5,400
  // against 5,500, so the rate stays at 100 / 5,400 = 1.85%.
  await expect(holding.getByText('持仓收益 (+1.85%)')).toBeVisible()

  await holding.getByRole('button', { name: '交易记录' }).click()
  const trades = page.getByRole('dialog', { name: '交易记录流水' })
  await expect(trades.getByRole('listitem')).toContainText(['+¥9,800.00', '+¥1,000.00', '-¥5,500.00'])
  await trades.getByRole('button', { name: '完成' }).click()
  await holding.getByRole('button', { name: '返回' }).click()
  await expect(card).toContainText('¥ 5,400.00')

  await page.getByRole('button', { name: '资产管家' }).click()
  await expect(page.getByText('¥5,500.00')).toBeVisible()
})

test('the button for a holding can be read in browsers that derive no colour from another', async ({
  page,
}) => {
  await register(page)
  await openNewVault(page)
  const add = page.getByRole('button', { name: '录入持仓', exact: true })
  await add.waitFor()
  // Safari to 17.6, Firefox to 132 and Chrome to 130 leave out what they can't read.
  await page.evaluate(() => {
    const unknown = /\(from currentcolor/i
    function leaveOut(owner: CSSStyleSheet | CSSGroupingRule) {
      // Going backwards keeps the remaining indexes valid, since deleting a rule moves those after
      // it.
      for (const [place, rule] of [...[...owner.cssRules].entries()].reverse()) {
        // A browser that can't read the condition skips the whole block, so the block goes. This
        // test comes before the one for grouping rules, because a supports rule is one of those
        // too.
        if (rule instanceof CSSSupportsRule && unknown.test(rule.conditionText)) owner.deleteRule(place)
        else if (rule instanceof CSSStyleRule && unknown.test(rule.style.color)) rule.style.color = ''
        else if (rule instanceof CSSGroupingRule) leaveOut(rule)
      }
    }
    for (const sheet of document.styleSheets) leaveOut(sheet)
  })
  // Computed values show what is left after the removal. Equal colours would make the label vanish
  // into its background.
  const [text, ground] = await add.evaluate((button) => {
    const { color, backgroundColor } = getComputedStyle(button)
    return [color, backgroundColor]
  })
  expect(text).not.toBe(ground)
})
