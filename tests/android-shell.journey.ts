import { putInShell, toldShell } from './android-shell'
import { expect, record, register, test } from './household'

test('an Android shell hears what it needs, and is heard', async ({ page }) => {
  await putInShell(page)
  await register(page)
  await expect(page.getByText('本月还没有记账哦')).toBeVisible()
  const start = await toldShell(page, 'notifyAppReady', 'consumePendingAppEvent', 'syncLedgerIdentity')
  const owner = await page.evaluate(() => {
    const { id } = JSON.parse(localStorage.getItem('cq_user')!)
    return `${id},${localStorage.getItem(`cq_active_book_${id}`)}`
  })
  // The first identity is told without user or book, as nobody is signed in yet. The last one
  // names both, as stored after registering.
  expect(start.slice(0, 4)).toEqual([
    'notifyAppReady()',
    'syncLedgerIdentity(,)',
    'notifyAppReady()',
    'consumePendingAppEvent()',
  ])
  expect(start.at(-1)).toBe(`syncLedgerIdentity(${owner})`)

  await record(page, { amount: '18', category: '餐饮' })
  // Back is possible while the keypad is open, and no longer once the entry is saved.
  expect(await toldShell(page, 'setCanGoBack', 'notifyWidgetsRefresh')).toEqual([
    'setCanGoBack(true)',
    'notifyWidgetsRefresh()',
    'setCanGoBack(false)',
  ])

  const detail = { type: 'INCOME', category: '奖金' }
  // The script runs when a page loads, so the waiting event is handed over with the reload below.
  await putInShell(page, {
    consumePendingAppEvent: JSON.stringify({ version: 1, type: 'app:open_keypad', detail }),
  })
  await page.reload()
  const keypad = page.getByRole('dialog', { name: '记一笔' })
  await expect(keypad.getByRole('button', { name: '奖金', pressed: true })).toBeVisible()
  expect(await toldShell(page, 'setCanGoBack')).toEqual(['setCanGoBack(false)', 'setCanGoBack(true)'])
  // True means that the page used the back press, here to close the keypad. With nothing left to
  // close, the next press gives false.
  expect(await page.evaluate(() => window.__handleNativeBack!())).toBe(true)
  await expect(keypad).toBeHidden()
  expect(await page.evaluate(() => window.__handleNativeBack!())).toBe(false)
})
