/*
 * Measures how long the main thread is blocked while a skin pack with four big pictures is
 * previewed and then installed. The pictures are drawn in the browser, come back to Node as
 * base64, and are zipped, written to disk and handed to the file input. Each document collects its
 * long tasks in its own `window.tasks`, which the page empties before each of the two stages. The
 * figures are printed and held to no limit.
 */
import { expect, register, test } from './household'
import { writeFileSync } from 'node:fs'
import { strToU8, zipSync } from 'fflate'
test('largest', async ({ page }) => {
  // Must be set before the page loads; it runs in frames too, so the preview gets a list of its
  // own.
  await page.addInitScript(() => {
    Object.assign(window, { tasks: [] })
    new PerformanceObserver((l) => { for (const e of l.getEntries()) (window as any).tasks.push([Math.round(e.startTime), Math.round(e.duration)]) }).observe({ type: 'longtask', buffered: true })
  })
  await register(page)
  await page.getByRole('button', { name: '我的', exact: true }).click()
  await page.getByRole('button', { name: '系统设置' }).first().click()
  await page.getByRole('button', { name: '个性装扮' }).click()
  await page.getByRole('button', { name: '进入工坊' }).click()
  const studio = page.getByRole('dialog', { name: '皮肤创作中心' })
  const pics = await page.evaluate(async () => {
    const out: string[] = []
    for (let k = 0; k < 4; k++) {
      const canvas = Object.assign(document.createElement('canvas'), { width: 2048, height: 2048 })
      const b = canvas.getContext('2d')!
      for (let i = 0; i < 9000; i++) { b.fillStyle = `hsl(${Math.random() * 360} 50% 40%)`; b.fillRect(Math.random() * 2048, Math.random() * 2048, 60, 60) }
      let q = 0.9, s = ''
      // Four base64 characters carry three bytes, so 400000 characters count as 300000 bytes and
      // go round again at quality 0.85.
      do { s = canvas.toDataURL('image/webp', q).split(',')[1]!; q -= 0.05 } while (s.length * 0.75 > 262000 && q > 0)
      out.push(s)
    }
    return out
  })
  console.log(pics.map((p) => p.length * 0.75))
  const skin = { schema: 'hehe-skin/v1', manifest: { id: 'evening-sky', name: '晚霞', version: '1.0.0', author: '小禾', description: '大', license: 'CC-BY-4.0' },
    theme: { isDark: true, headerBgImage: 'images/a0.webp' }, assets: {} }
  const zip = zipSync({ 'skin.json': strToU8(JSON.stringify(skin)), ...Object.fromEntries(pics.map((p, i) => [`images/a${i}.webp`, Buffer.from(p, 'base64')])) })
  writeFileSync('/tmp/studio-room/e.zip', zip)
  await page.waitForTimeout(2000)
  // Drops what startup and drawing the pictures have logged.
  await page.evaluate(() => void ((window as any).tasks.length = 0))
  console.log('now', await page.evaluate(() => performance.now()))
  const t = Date.now()
  await studio.getByLabel('选择皮肤包').setInputFiles('/tmp/studio-room/e.zip')
  await expect(studio.getByText('预览已更新')).toBeVisible()
  console.log('shown after', Date.now() - t)
  await page.waitForTimeout(1500)
  console.log('page', JSON.stringify(await page.evaluate(() => (window as any).tasks)))
  const frame = page.frames().find((f) => f.url().endsWith('preview.html'))!
  // Entries count from their own document's start: add this offset to place the frame's on the
  // page's clock.
  console.log('frame began', await frame.evaluate(() => performance.timeOrigin - parent.performance.timeOrigin))
  console.log('frame', JSON.stringify(await frame.evaluate(() => (window as any).tasks)))
  await page.evaluate(() => void ((window as any).tasks.length = 0))
  await studio.getByRole('button', { name: '仅在本机安装' }).click()
  await studio.getByText('已在本机安装').waitFor()
  await page.waitForTimeout(1000)
  console.log('install', JSON.stringify(await page.evaluate(() => (window as any).tasks)))
})
