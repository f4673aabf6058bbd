import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import PlanRow from './PlanRow.vue'

test('a folded plan says what, how much, when and what is wrong; the rest of it stands under them', async () => {
  const plan = {
    id: 'rent',
    title: '房租',
    type: 'EXPENSE' as const,
    amount: '4500.5',
    cycle: 'MONTHLY' as const,
    dayOfCycle: 5,
    category: '住房',
    account: '招商银行',
    start_date: '2026-09-05',
    lastRunDate: '2026-12-05',
    enabled: true,
  }
  const row = mount(PlanRow, {
    props: { plan, status: { error: '请选择账户' }, currency: 'CNY', unfolded: false, running: false },
  })
  for (const text of ['房租', '每月 5 日', '-¥4,500.50', '计划待处理：请选择账户']) {
    expect(row.text()).toContain(text)
  }
  expect(row.text()).not.toContain('住房')

  await row.get('[aria-expanded=false]').trigger('click')
  expect(row.emitted('unfold')).toHaveLength(1)
  await row.setProps({ unfolded: true })
  for (const text of ['住房 · 招商银行', '生效日期：2026-09-05 · Asia/Shanghai', '上次执行: 2026-12-05']) {
    expect(row.text()).toContain(text)
  }
  for (const [title, event] of Object.entries({ 执行本期: 'run', 编辑: 'edit', 删除: 'remove' })) {
    await row.get(`[title^=${title}]`).trigger('click')
    expect(row.emitted(event)).toHaveLength(1)
  }
})
