/*
 * Draws receipts and payment lists on a canvas, hands them to the application as image files and
 * checks what is read from them and booked. `draw` makes the picture and `choose` puts it through
 * the file dialog, so no image has to be stored with the tests. The three tests cover a receipt
 * that is split into items, a screenshot whose reading is interrupted by a restart, and files that
 * cannot be read.
 */
import type { Page } from '@playwright/test'
import { expect, hear, register, test } from './household'

// Gives each test here three times the usual time; waiting for one reading alone may take up to a
// minute.
test.slow()

/** What the page draws of some lines, as a photo or a screenshot would show them. Columns are parted by |. */
async function draw(page: Page, lines: string[]) {
  // The function runs in the page and cannot see variables of the test, so the lines are passed in
  // as its argument.
  const address = await page.evaluate((texts) => {
    const canvas = Object.assign(document.createElement('canvas'), {
      width: 720,
      height: 60 + 60 * texts.length,
    })
    const brush = canvas.getContext('2d')!
    brush.fillStyle = 'white'
    brush.fillRect(0, 0, canvas.width, canvas.height)
    brush.fillStyle = '#222'
    brush.font = '32px sans-serif'
    texts.forEach((text, place) => {
      const [left = '', right = ''] = text.split('|')
      brush.fillText(left, 40, 60 + 60 * place)
      // Amounts end at x = 680 whatever their width: one that is 100 wide starts at 580.
      brush.fillText(right, 680 - brush.measureText(right).width, 60 + 60 * place)
    })
    return canvas.toDataURL()
  }, lines)
  // A data URL has its base64 text behind the first comma.
  return { name: 'picture.png', mimeType: 'image/png', buffer: Buffer.from(address.split(',')[1]!, 'base64') }
}

async function choose(page: Page, button: string, ...files: Awaited<ReturnType<typeof draw>>[]) {
  // The wait comes before the click that opens the file dialog, or the event could be missed.
  const choosing = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: button }).click()
  await (await choosing).setFiles(files)
}

test('a photographed receipt is booked item by item, and its photo hangs on the records', async ({
  page,
}) => {
  await register(page)
  const receipt = ['永旺超市', '2026-12-30 18:22', '纯牛奶|13.00', '全麦面包|13.37', '合计|26.37']
  const photo = await draw(page, receipt)
  await page.getByTitle('AI 智能助手').click()
  await choose(page, '小票识别', photo)

  const review = page.getByRole('dialog', { name: 'AI 小票智能识别与验单' })
  await expect(review.getByLabel('识别商户')).toHaveValue('永旺超市', { timeout: 60_000 })
  await expect(review.getByLabel('实付总额')).toHaveValue('26.37')
  await review.getByText('按明细拆分多笔').click()
  const bread = review.getByRole('listitem').filter({ has: page.getByLabel('入账：全麦面包') })
  // 13.00 + 12 = 25.00 no longer matches the total of 26.37, so booking is refused with the sum
  // named. Putting 13.37 back makes it match again.
  await bread.getByLabel('金额').fill('12')
  await review.getByRole('button', { name: '确认小票并入账' }).click()
  await expect(review.getByRole('alert')).toContainText('¥25.00')
  await bread.getByLabel('金额').fill('13.37')
  await review.getByRole('button', { name: '确认小票并入账' }).click()
  await expect(review).toBeHidden()
  await hear(page, '已记入 2 笔')
})

test('a screenshot is read over a restart, booked once, and shows the next time what is booked', async ({
  page,
  server,
}) => {
  await register(page)
  const payments = [
    '滴滴出行|-18.60',
    '12月30日 09:05',
    '',
    '张三|+88.00',
    '12月29日 20:10',
    '',
    '零钱提现|500.00',
    '12月28日 10:00',
  ]
  const screenshot = await draw(page, payments)
  await page.getByTitle('AI 智能助手').click()
  const review = page.getByRole('dialog', { name: 'AI 账单截图批量导入' })
  const rows = review.getByRole('listitem')

  const begun = page.waitForResponse(/import-jobs/)
  await choose(page, '截图批量导入', screenshot)
  // The server is stopped once it has answered the request for the job, so the reading is cut off
  // after it was begun.
  await begun
  await server.stop()
  await expect(review.getByRole('alert')).toContainText('网络')
  await server.start()
  await review.getByRole('button', { name: '开始批量解析账单' }).click()
  await expect(rows).toHaveCount(3, { timeout: 60_000 })
  await expect(rows.first()).toContainText(/12月30日 09:05.+-¥18.60/)
  // Three rows were read but two are chosen beforehand: the ride and the money received. The
  // withdrawal is left out.
  await review.getByRole('button', { name: '确认批量入账 (已选 2 笔)' }).click()
  await expect(review).toBeHidden()

  await choose(page, '截图批量导入', screenshot)
  // The same picture again: the two booked payments are recognised, nothing is chosen, and so
  // there is nothing to confirm.
  await expect(rows.filter({ hasText: '已入账' })).toHaveCount(2, { timeout: 60_000 })
  await expect(review.getByRole('button', { name: '确认批量入账 (已选 0 笔)' })).toBeDisabled()
})

test('a file that is no picture gets a sentence, and the next one is read', async ({ page }) => {
  await register(page)
  const photo = await draw(page, ['永旺超市', '纯牛奶|13.00', '合计|13.00'])
  await page.getByTitle('AI 智能助手').click()
  const review = page.getByRole('dialog', { name: 'AI 小票智能识别与验单' })
  // Name and type still say PNG; the content alone gives it away.
  await choose(page, '小票识别', { ...photo, buffer: Buffer.from('not a picture') })
  await expect(review.getByRole('alert')).toContainText('凭证必须是图片')
  // The first 2,000 bytes begin like a real PNG but break off. This gets past the check for a
  // picture and fails at the reading, hence the other sentence.
  await choose(page, '已选择 1 张照片', { ...photo, buffer: photo.buffer.subarray(0, 2_000) })
  await review.getByRole('button', { name: '开始识别小票' }).click()
  await expect(review.getByRole('alert')).toContainText('换一张再试')
  // The button now names the photo chosen before, and choosing again replaces it. After a failure
  // the reading is started by hand.
  await choose(page, '已选择 1 张照片', photo)
  await review.getByRole('button', { name: '开始识别小票' }).click()
  await expect(review.getByLabel('实付总额')).toHaveValue('13.00', { timeout: 60_000 })
})
