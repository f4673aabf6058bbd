import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { answerRequests, emptyDevice, signInHere } from '@/link/test-household'
import { setActiveBook } from '@/storage/active-book'
import { confirmDialog } from '@/ui/dialogs/dialogs'
import { pressEscape } from '@/ui/dialogs/use-dialog-focus'
import { show, type PlainLayer } from './navigation'
import * as tabs from './tabs'
import { mountLayer } from './test-layer'

const SOON = { timeout: 10_000 }
const TOLD = 'h1, [aria-live], dd, [aria-pressed=true], input, textarea'
const IMPORTED = { message: '导入完成', total_parsed: 3, inserted_count: 2, skipped_count: 1 }

let people = 0
const mounted: VueWrapper[] = []

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-05T12:00:00+08:00') })
  emptyDevice()
  answerRequests({ 'POST /api/import/workspace-sample': IMPORTED })
  // What somebody has left in a screen is theirs.
  await signInHere({ userId: `user ${++people}`, token: `token ${people}` })
})
afterEach(() => {
  mounted.splice(0).forEach((screen) => screen.unmount())
  vi.useRealTimers()
})

const dialog = () => document.querySelector('[role=dialog]')
const isThere = () => vi.waitFor(() => expect(dialog()?.querySelector('button')).toBeTruthy(), SOON)

interface Opener {
  open: () => unknown
  close: () => void
}

/** A screen of the table. Whoever closes it leaves nothing behind but what outlasts it. */
const layer = (name: PlainLayer): Opener => ({
  async open() {
    show(name)
    mounted.push(await mountLayer(name))
  },
  close: () => mounted.pop()!.unmount(),
})

/** A page of the home page, which stays. */
const ofHome = (button: string): Opener => ({
  open() {
    if (!mounted.length) mounted.push(mount(tabs.detail.screen, { attachTo: document.body }))
    press(button)
  },
  close: pressEscape,
})

function press(name: string) {
  const button = [...document.querySelectorAll('button')].find((one) =>
    [one.textContent.trim(), one.getAttribute('aria-label'), one.title].includes(name),
  )
  if (!button) throw new Error(`没有「${name}」`)
  button.click()
}

function type(text: string) {
  const field = dialog()!.querySelector<HTMLInputElement>('input:not([type=file]), textarea')!
  field.value = text
  field.dispatchEvent(new Event('input'))
}

/** What is chosen and typed, and the figures for it. */
const look = () =>
  [...dialog()!.querySelectorAll<HTMLInputElement>(TOLD)]
    .map((part) => part.value || part.getAttribute('aria-label') || part.textContent)
    .join('|')

test.each<[string, Opener, () => unknown]>([
  ['the words of a search', ofHome('全局搜索账单'), () => type('火锅')],
  ['the day in the calendar', ofHome('预算日历大盘'), () => press('2027-01-13')],
  ['a new account half typed', layer('newAccount'), () => type('零钱')],
  [
    'the period of the budgets',
    layer('budget'),
    async () => {
      for (const button of ['01月预算', '年预算', '2027年预算']) {
        press(button)
        await nextTick()
      }
    },
  ],
  ['the kind of bills', layer('bill'), () => press('年账单')],
  [
    'what an import led to',
    layer('importBills'),
    async () => {
      await press('一键载入工作区样本 CSV')
      confirmDialog()
    },
  ],
  ['a loan', layer('mortgage'), () => press('公积金贷')],
  ['an amount of money to convert', layer('currency'), () => press('7')],
  ['the month of the family', layer('family'), () => press('上个月')],
  ['the topic of the help', layer('help'), () => press('极速记账')],
  ['a sentence that is to become records', layer('aiReview'), () => type('午饭 30')],
])('%s stays for the next time, in this book alone', async (_what, screen, leave) => {
  await screen.open()
  await isThere()
  const fresh = look()
  await leave()
  await vi.waitFor(() => expect(look()).not.toBe(fresh))
  const left = look()
  screen.close()
  await vi.waitFor(() => expect(dialog()).toBeNull())

  await screen.open()
  await isThere()
  await vi.waitFor(() => expect(look()).toBe(left))
  screen.close()
  await vi.waitFor(() => expect(dialog()).toBeNull())

  setActiveBook('book-2')
  await screen.open()
  await isThere()
  await vi.waitFor(() => expect(look()).toBe(fresh))
})
