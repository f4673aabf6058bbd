import { inGb18030 } from '../server/testing/gb18030'
import { chooseBills, expect, record, register, test } from './household'

const today = new Date().toLocaleDateString('sv', { timeZone: 'Asia/Shanghai' })

const BILLS = `某支付账单明细
交易时间,交易对方,商品,收/支,金额(元),支付方式
${today} 08:05:06,面馆,"牛肉面,加蛋",支出,￥28.00,零钱
${today} 09:00:00,零钱提现,/,/,100.00,零钱
${today} 10:00:00,张三,红包,收入,"1,066.00",零钱`

test('a file of old bills comes in once, however often and in whatever encoding it is chosen', async ({
  page,
}) => {
  await register(page)
  await page.getByRole('button', { name: '导入CSV' }).click()
  await chooseBills(page, inGb18030(BILLS))
  const card = page.getByRole('dialog', { name: '导入账单明细 CSV' })
  await expect(card.getByRole('status')).toContainText('新增 2 笔账单；另有 1 行')
  await expect(card.getByRole('status')).toContainText('+1066.00 / -28.00')

  await chooseBills(page, Buffer.from(BILLS))
  await expect(card.getByRole('status')).toContainText('没有新的账单')
  await card.getByText('关闭').click()

  const records = page.getByRole('listitem')
  await expect(records).toHaveCount(2)
  await expect(records.filter({ hasText: '面馆 牛肉面,加蛋' })).toContainText('-28.00')
})

test('what was noted by hand stays single, until its owner says that it was another payment', async ({
  page,
}) => {
  await register(page)
  await record(page, { amount: '28', category: '餐饮', notes: '中午和同事' })
  await expect(page.getByTitle('点击打开数据同步中心')).toHaveText('已同步')
  await page.goto('/?modal=import')
  await chooseBills(page, Buffer.from(BILLS))
  const card = page.getByRole('dialog', { name: '导入账单明细 CSV' })
  await expect(card).toContainText('新增 1 笔账单；1 笔账本里已有同一天、同样金额的账，没有再记')

  await card.getByRole('button', { name: '补记这 1 笔' }).click()
  await expect(card.getByRole('status')).toContainText('新增 1 笔账单')
  await chooseBills(page, Buffer.from(BILLS))
  await expect(card.getByRole('status')).toContainText('没有新的账单')

  await chooseBills(page, Buffer.from(BILLS.replace('牛肉面', '凉面').replace('28.00', '29.00')))
  await card.getByRole('button', { name: '微信 调整余额' }).click()
  await expect(page.getByRole('button', { name: '调整余额' }).last()).toBeVisible()
  await expect(page.getByText('981.00').first()).toBeVisible()
})
