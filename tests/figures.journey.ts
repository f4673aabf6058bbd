import type { Page } from '@playwright/test'
import { askServer, expect, openBook, record, register, test, waitForWorker } from './household'

interface Figures {
  balance: string
  left: string
}

const BOOKS = [
  {
    currency: 'CNY',
    salary: '8000.1',
    rent: '1999.99',
    fares: '0.1+0.2',
    balance: '5,999.81',
    left: '2,999.71',
  },
  { currency: 'JPY', salary: '8000', rent: '1999', fares: '100+200', balance: '5,701', left: '2,701' },
  {
    currency: 'KWD',
    salary: '8000.005',
    rent: '1999.999',
    fares: '0.001+0.002',
    balance: '6,000.003',
    left: '2,999.998',
  },
]

for (const { currency, salary, rent, fares, ...figures } of BOOKS) {
  test(`balances and budgets in ${currency} follow at once and agree with the server`, async ({
    page,
    context,
  }) => {
    await register(page)
    const book = await openBook(page, currency)
    await planToSpend(page, '5000', currency)
    await page.getByRole('button', { name: '资产管家' }).click()
    await expect(page.getByText('本地实时')).toBeVisible()
    await page.getByRole('button', { name: '明细', exact: true }).click()

    await context.setOffline(true)
    await record(page, { type: '收入', category: '工资', amount: salary })
    await record(page, { category: '住房', amount: rent })
    await record(page, { category: '交通', amount: fares })
    await expectFigures(page, figures)

    await context.setOffline(false)
    await expect(page.getByText('已同步')).toBeVisible({ timeout: 20_000 })
    expect(await figuresOfServer(page, book)).toEqual(figures)
    await expectFigures(page, figures)
  })
}

test('without a network, balances follow also for those who never looked at them before', async ({
  page,
  context,
}) => {
  const sums = page.waitForEvent('requestfinished', (request) => /financial-checkpoint/.test(request.url()))
  await register(page)
  await sums
  await waitForWorker(page)

  await context.setOffline(true)
  await record(page, { category: '餐饮', amount: '68' })
  await page.getByRole('button', { name: '资产管家' }).click()
  await expect(page.getByText('本地实时')).toBeVisible()
  await expect(page.getByRole('listitem').filter({ hasText: '微信' })).toContainText('-68.00')
})

async function planToSpend(page: Page, amount: string, currency: string) {
  await page.getByRole('button', { name: '预算', exact: true }).click()
  await page.getByRole('button', { name: '设置总预算' }).last().click()
  await page.getByLabel(`基准预算金额 (${currency})`).fill(amount)
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('剩余预算')).toBeVisible()
  await page.getByRole('button', { name: '返回' }).click()
}

/** What the pages show, worked out on the device. */
async function expectFigures(page: Page, { balance, left }: Figures) {
  await page.getByRole('button', { name: '资产管家' }).click()
  await expect(page.getByText('本地实时')).toBeVisible()
  await expect(page.getByRole('listitem').filter({ hasText: '微信' })).toContainText(balance)
  await page.getByRole('button', { name: '明细', exact: true }).click()

  await page.getByRole('button', { name: '预算', exact: true }).click()
  await expect(page.getByText('本机预算实时计算')).toBeVisible()
  await expect(page.getByRole('dialog').getByRole('definition').first()).toHaveText(left)
  await page.getByRole('button', { name: '返回' }).click()
}

async function figuresOfServer(page: Page, book: string): Promise<Figures> {
  const [year, month] = new Date().toLocaleDateString('sv', { timeZone: 'Asia/Shanghai' }).split('-')
  const assets = await askServer(page, `/api/assets/summary?book_id=${book}`)
  const period = `period_type=MONTH&year=${year}&month=${Number(month)}`
  const budgets = await askServer(page, `/api/budgets/summary?book_id=${book}&${period}`)
  return { balance: text(assets.net_asset), left: text(budgets.overall_remaining) }
}

const text = (figure: number) => figure.toLocaleString('en', { maximumFractionDigits: 3 })
