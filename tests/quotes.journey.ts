/*
 * Follows a gold holding from its cost price to a quoted price, with two people at work in
 * separate browser contexts. The holder enters the gold on a phone, an operator unlocks the
 * console and names a fake quote service as the source, and a refresh on the phone picks up the
 * new value. Then the service is stopped, and the last value must survive. The steps share the
 * phone, the card and the table of jobs, so they depend on their order.
 */
import { formatLocalDate } from '../src/ledger/calendar'
import { startFakeService } from '../server/testing/fake-service'
import { expect, PASSWORD, register, test } from './household'
import { makeOperator } from './server'

test('a holding follows a quote as soon as an operator has named a source', async ({
  browser,
  page,
  server,
}) => {
  const source = await startFakeService()
  const today = formatLocalDate()
  // At 791.2 a gram, the ten grams entered below are worth 7,912.00.
  source.behave([{ symbol: 'Au9999', nav_value: 791.2, quote_date: today }])
  const phone = await browser.newPage({ baseURL: server.address, viewport: { width: 390, height: 844 } })
  const card = phone.getByRole('article')

  await test.step('somebody holds gold, at what it cost', async () => {
    await register(phone)
    await phone.getByRole('button', { name: '资产', exact: true }).click()
    await phone.getByRole('button', { name: /投资私密金库/ }).click()
    const keypad = phone.getByRole('dialog', { name: /密码|安全验证/ })
    for (const prompt of ['请设置 4 位金库独立密码', '请再次输入以确认密码']) {
      await expect(keypad.getByText(prompt, { exact: true })).toBeVisible()
      for (const digit of '1234') await keypad.getByRole('button', { name: digit, exact: true }).click()
    }
    await phone.getByRole('button', { name: '录入第一笔持仓' }).click()
    const entry = phone.getByRole('dialog', { name: '录入投资理财标的' })
    await entry.getByRole('button', { name: '实物贵金属' }).click()
    await entry.getByLabel('持仓份额/克数').fill('10')
    await entry.getByLabel('成本单价 (元)').fill('700')
    await entry.getByRole('button', { name: '确认录入' }).click()
    // With no source named yet, the value is simply the cost, 10 × 700, and the card is marked
    // offline.
    await expect(card).toContainText('¥ 7,000.00')
    await expect(card).toContainText('离线')
  })

  const jobs = page.getByRole('table', { name: '行情任务' })
  // Waits for the dialog with this title, checks its words and closes it, so that it does not
  // cover the next click.
  const hearOf = (title: string, words: string) =>
    test.step(title, async () => {
      const dialog = page.getByRole('dialog', { name: title })
      await expect(dialog).toContainText(words)
      await dialog.getByRole('button', { name: '我知道了' }).click()
    })

  await test.step('an operator unlocks, and names a source', async () => {
    await page.setViewportSize({ width: 1280, height: 800 })
    await page.goto(makeOperator(server, 'lin', PASSWORD))
    await page.getByLabel('管理邮箱 / 账号').fill('lin')
    await page.getByLabel('登录密码').fill(PASSWORD)
    await page.getByRole('button', { name: '安全登入' }).click()
    await page.getByRole('navigation', { name: '后台' }).getByRole('button', { name: '行情爬虫调度' }).click()
    const settings = jobs.getByRole('button', { name: '修改/配置数据源参数：黄金现货行情' })
    // The first press leads to the password and the recovery code instead of the settings. After
    // the unlock the same button is pressed again to open them.
    await settings.click()
    await page.getByLabel('输入您的登录密码').fill(PASSWORD)
    await page.keyboard.press('Enter')
    await page.getByRole('button', { name: '我已安全备份恢复码，进入明文大盘' }).click()
    await settings.click()
    const dialog = page.getByRole('dialog', { name: '配置数据源调度参数' })
    await dialog.getByLabel('主数据源服务商').fill(source.url)
    await dialog.getByRole('button', { name: '保存配置' }).click()
    await hearOf('更新成功', '「黄金现货行情」')
    // Saving the source does not stand in for a fetch here: the job is run once by hand, and its
    // message must report one instrument updated.
    await jobs.getByRole('button', { name: '立即单次抓取：黄金现货行情' }).click()
    await hearOf('触发成功', '已更新 1 个标的')
    await expect(page.getByRole('table', { name: '抓取日志' })).toContainText('正常完成快照刷新：Au9999')
  })

  await test.step('the holding is worth what the source says', async () => {
    await phone.getByRole('button', { name: /刷新/ }).click()
    await expect(card).toContainText('¥ 7,912.00')
    // slice(5) drops the year and its hyphen, so 2027-01-17 is looked for as 01-17. The card must
    // show the date the source gave.
    await expect(card).toContainText(`${today.slice(5)} 实时`)
  })

  await test.step('when the source is gone, the last value stays, and the log says why', async () => {
    source.stop()
    await jobs.getByRole('button', { name: '立即单次抓取：黄金现货行情' }).click()
    // A fetch that fails has its own dialog title, so hearOf would time out here if the failure
    // were reported as a success.
    await hearOf('抓取未成功', '数据源连不上')
    await phone.getByRole('button', { name: /刷新/ }).click()
    await expect(phone.getByText(/实时行情已同步/)).toBeVisible()
    // The refresh went through, yet the value neither falls back to the cost of 7,000.00 nor
    // disappears.
    await expect(card).toContainText('¥ 7,912.00')
  })
})
