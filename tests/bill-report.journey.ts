import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { decodeQR } from 'qr/decode.js'
import { expect, record, register, test } from './household'

test('the report of a month is saved as a picture, and a phone can read its code', async ({
  page,
  server,
}) => {
  await register(page)
  await record(page, { category: '餐饮', amount: '68.5', notes: '火锅' })
  await page.getByRole('button', { name: '账单', exact: true }).click()
  await page.getByRole('button', { name: /月支出 68\.50/ }).click()
  await expect(page.getByText('干饭达人')).toBeVisible()

  const download = page.waitForEvent('download')
  await page.getByTitle('生成高清长图').click()
  const picture = await download
  expect(picture.suggestedFilename()).toMatch(/^禾禾记账_\d+月财务月报\.png$/)
  expect(await readCode(page, await picture.path())).toBe(server.address)

  await expect(page.getByAltText('账单高清长图')).toBeVisible()
})

/** Reads the code at the lower end of a picture. */
async function readCode(page: Page, path: string) {
  const { width, height, data } = await page.evaluate(
    async (address) => {
      const picture = new Image()
      picture.src = address
      await picture.decode()
      const [w, h] = [picture.width, 360]
      const brush = new OffscreenCanvas(w, h).getContext('2d')!
      brush.drawImage(picture, 0, h - picture.height)
      return { width: w, height: h, data: [...brush.getImageData(0, 0, w, h).data] }
    },
    `data:image/png;base64,${readFileSync(path, 'base64')}`,
  )
  return decodeQR({ width, height, data: new Uint8Array(data) })
}
