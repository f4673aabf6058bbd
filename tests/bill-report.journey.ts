/*
 * Saves the report of a month with one expense as a picture and reads the code in it. The server
 * is first restarted with a public address, and the code has to lead there, not to the address the
 * test browser uses.
 */
import { expect, record, register, test } from './household'
import { readCode } from './read-code'

test('the report of a month is saved as a picture, and its code leads where other phones find the server', async ({
  page,
  server,
}) => {
  await server.stop()
  await server.start({ HEHE_PUBLIC_URL: 'https://hehe.example/' })
  await register(page)
  await record(page, { category: '餐饮', amount: '68.5', notes: '火锅' })
  await page.getByRole('button', { name: '账单', exact: true }).click()
  await page.getByRole('button', { name: /月支出 68\.50/ }).click()
  await expect(page.getByText('干饭达人')).toBeVisible()

  const download = page.waitForEvent('download')
  await page.getByTitle('生成高清长图').click()
  const picture = await download
  expect(picture.suggestedFilename()).toMatch(/^禾禾记账_\d+月财务月报\.png$/)
  // The address comes without the slash it was configured with.
  expect(await readCode(page, await picture.path(), 360)).toBe('https://hehe.example')

  await expect(page.getByAltText('账单高清长图')).toBeVisible()
})
